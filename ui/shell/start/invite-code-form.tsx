/*
 * Takes a typed invite code, brings it into its normal form and asks the server about it before
 * handing it on. The schema does the normalizing, so the check and onAccepted get the same cleaned
 * code while the input keeps what was typed. No account is made here; that is the next screen's
 * work.
 */
import { normalizeInviteCode } from "@velmora/protocol/ws-auth";
import { type ReactNode, useState } from "react";
import { z } from "zod";
import { checkInvite } from "../../client/auth-flows.ts";
import { useValidatedForm } from "../../client/use-validated-form.ts";
import { Button } from "../../kit/button.tsx";
import { Field } from "../../kit/field.tsx";
import { TextInput } from "../../kit/text-input.tsx";
import { AuthCard } from "./auth-card.tsx";
import { AuthForm } from "./auth-form.tsx";

/**
 * Checks and converts in one step: the output is the normalized code, not the text that went in.
 */
const schema = z.object({
  code: z.string().transform((typed, context) => {
    const code = normalizeInviteCode(typed);
    if (code) return code;
    context.addIssue("An invite code has 16 letters and digits, like A1B2-C3D4-E5F6-G7H8.");
    // The issue added above is what fails the parse; z.NEVER only satisfies the return type, so
    // code stays a plain string.
    return z.NEVER;
  }),
});

export interface InviteCodeFormProps {
  /** The server knows the code; the account comes next. */
  onAccepted: (code: string) => void;
  footer: ReactNode;
}

export function InviteCodeForm({ onAccepted, footer }: InviteCodeFormProps) {
  const [code, setCode] = useState("");
  const { errors, pending, onSubmit } = useValidatedForm(schema, {}, async (values) => {
    // Has to come first: if it rejects, onAccepted isn't reached and the person stays on this
    // form.
    await checkInvite(values.code);
    onAccepted(values.code);
  });
  return (
    <AuthCard
      title="Join with a code"
      subtitle="Enter the invite code an admin of this server gave you."
      footer={footer}
    >
      <AuthForm onSubmit={onSubmit({ code })}>
        <Field label="Invite code" error={errors.code ?? errors.form}>
          <TextInput
            value={code}
            onChange={(event) => setCode(event.target.value)}
            placeholder="XXXX-XXXX-XXXX-XXXX"
            autoFocus
            autoComplete="off"
            autoCapitalize="characters"
            spellCheck={false}
            className="font-mono"
          />
        </Field>
        <Button type="submit" variant="primary" size="lg" loading={pending}>
          Continue
        </Button>
      </AuthForm>
    </AuthCard>
  );
}
