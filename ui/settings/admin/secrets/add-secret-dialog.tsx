/*
 * Collects a label, a kind and a value, and stores them as a new secret. The id isn't typed: it is
 * derived from the label and shown as the reference to use in settings. Submitting goes through
 * useStoreSecret, which closes the dialog only after the store has succeeded; after a failure it
 * stays open with the fields intact and the error shown.
 */
import { useState } from "react";
import { Field } from "../../../kit/field.tsx";
import { FormDialog } from "../../../kit/form-dialog.tsx";
import { Select } from "../../../kit/select.tsx";
import { TextInput } from "../../../kit/text-input.tsx";
import { SecretKeyInput } from "../../secret-key-input.tsx";
import { newSecretId } from "./secret-id.ts";
import { useStoreSecret } from "./use-store-secret.ts";

const NEW_SECRET_KINDS = [
  { value: "api_key", label: "API key" },
  { value: "token", label: "Token" },
] as const;
/**
 * Taken from the options, so a kind added to the list above widens this type too.
 */
type Kind = (typeof NEW_SECRET_KINDS)[number]["value"];

interface AddSecretDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  taken: ReadonlySet<string>;
}

export function AddSecretDialog({ open, onOpenChange, taken }: AddSecretDialogProps) {
  const [label, setLabel] = useState("");
  const [kind, setKind] = useState<Kind>("api_key");
  const [value, setValue] = useState("");
  const { saving, error, store } = useStoreSecret(() => onOpenChange(false));
  // Worked out on each render, so the reference shown is the same id that gets submitted. With
  // "my-openai-key" taken, "My OpenAI key!" gives "my-openai-key-2".
  const id = newSecretId(label, taken);
  const name = label.trim();
  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      title="Add secret"
      description="For settings that refer to a key by reference, such as a custom connector’s header."
      submitLabel="Add secret"
      pending={saving}
      canSubmit={name !== "" && value.trim() !== ""}
      onSubmit={() => store({ id, label: name, kind, value: value.trim() }, `Added ${name}`)}
      error={error}
    >
      <Field
        label="Label"
        description={
          <>
            Refer to it in settings as{" "}
            <span className="font-mono wrap-anywhere">{`\${secret:${id}}`}</span>.
          </>
        }
      >
        <TextInput
          autoFocus
          autoComplete="off"
          maxLength={120}
          value={label}
          onChange={(event) => setLabel(event.target.value)}
        />
      </Field>
      <Field label="Kind">
        <Select<Kind>
          variant="field"
          options={NEW_SECRET_KINDS}
          value={kind}
          onValueChange={setKind}
        />
      </Field>
      <Field label="Value">
        <SecretKeyInput value={value} onValueChange={setValue} placeholder="Paste it here" />
      </Field>
    </FormDialog>
  );
}
