/*
 * Takes the code a person types and looks up the sign-in request that belongs to it. The text
 * lives in local state and goes through the schema on submit; the request that the backend returns
 * is handed to onFound. Nothing is approved here.
 */
import { normalizeTerminalCode, type TerminalSignInRequest } from "@velmora/protocol/ws-auth";
import { useState } from "react";
import { z } from "zod";
import { rpcClient } from "../../client/rpc-client.ts";
import { useValidatedForm } from "../../client/use-validated-form.ts";
import { Button } from "../../kit/button.tsx";
import { Field } from "../../kit/field.tsx";
import { TextInput } from "../../kit/text-input.tsx";

/**
 * The refinement only tests whether the code can be normalized and doesn't change it, so values
 * still carries the text as typed.
 */
const schema = z.object({
  code: z.string().refine((typed) => normalizeTerminalCode(typed) !== null, {
    error: "A code has 8 letters and digits, like K7QF-3MZD.",
  }),
});

export interface TerminalCodeFormProps {
  /**
   * Seeds the field on the first render only; later changes of this prop don't touch what the
   * person has typed.
   */
  initialCode: string;
  onFound: (request: TerminalSignInRequest) => void;
  onCancel: () => void;
}

export function TerminalCodeForm({ initialCode, onFound, onCancel }: TerminalCodeFormProps) {
  const [code, setCode] = useState(initialCode);
  // A failed call rejects before onFound is reached. The field has one place for messages, where
  // errors.code goes before errors.form.
  const { errors, pending, onSubmit } = useValidatedForm(schema, {}, async (values) =>
    onFound(await rpcClient.call("auth.terminalRequest", values)),
  );
  return (
    <form noValidate onSubmit={onSubmit({ code })} className="flex flex-col gap-4">
      <div>
        <h1 className="text-lg font-name">Sign in a terminal</h1>
        <p className="mt-1 text-secondary">
          Enter the code your terminal shows after `velmora login`.
        </p>
      </div>
      <Field label="Code" error={errors.code ?? errors.form}>
        <TextInput
          value={code}
          onChange={(event) => setCode(event.target.value)}
          placeholder="K7QF-3MZD"
          autoFocus
          autoComplete="off"
          spellCheck={false}
          className="font-mono uppercase"
        />
      </Field>
      <div className="flex justify-end gap-2">
        <Button variant="ghost" onClick={onCancel}>
          Cancel
        </Button>
        <Button type="submit" variant="primary" loading={pending}>
          Continue
        </Button>
      </div>
    </form>
  );
}
