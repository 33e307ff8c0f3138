/*
 * Replaces the value of an existing secret. It makes the same store call as adding does, but
 * passes on the id, label and kind it was given, so only the value differs and references by id go
 * on working.
 */
import type { SecretSummary } from "@velmora/protocol/workspaces";
import { useState } from "react";
import { Field } from "../../../kit/field.tsx";
import { FormDialog } from "../../../kit/form-dialog.tsx";
import { SecretKeyInput } from "../../secret-key-input.tsx";
import { useStoreSecret } from "./use-store-secret.ts";

interface RotateSecretDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  secret: SecretSummary;
}

export function RotateSecretDialog({ open, onOpenChange, secret }: RotateSecretDialogProps) {
  const { id, label, kind } = secret;
  // Starts empty rather than with the secret's masked text, which would otherwise be stored as the
  // new value if submitted.
  const [value, setValue] = useState("");
  const { saving, error, store } = useStoreSecret(() => onOpenChange(false));
  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      title={`Rotate ${label}`}
      description="The new value replaces the old one everywhere it is used, from the next connection on."
      submitLabel="Rotate"
      pending={saving}
      canSubmit={value.trim() !== ""}
      onSubmit={() => store({ id, label, kind, value: value.trim() }, `Rotated ${label}`)}
      error={error}
    >
      <Field label="New value">
        <SecretKeyInput value={value} onValueChange={setValue} placeholder="Paste the new value" />
      </Field>
    </FormDialog>
  );
}
