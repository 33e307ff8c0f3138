/*
 * Asks for the secret in use and clears the lock with it. `currentLockSchema` validates the field,
 * `lock.clear` receives the result, and only after that call succeeds does a notice appear and the
 * dialog close.
 */
import type { ScreenLockKind } from "@velmora/protocol/accounts";
import { useState } from "react";
import { toast } from "sonner";
import { rpcClient } from "../../client/rpc-client.ts";
import { useValidatedForm } from "../../client/use-validated-form.ts";
import { Field } from "../../kit/field.tsx";
import { FormDialog } from "../../kit/form-dialog.tsx";
import { lockKindInText } from "./lock-kind.ts";
import { LockSecretInput } from "./lock-secret-input.tsx";
import { currentLockSchema } from "./screen-lock-schema.ts";

interface TurnOffScreenLockDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /**
   * Of the lock in place; it sets the label and the kind of input.
   */
  kind: ScreenLockKind;
}

export function TurnOffScreenLockDialog({
  open,
  onOpenChange,
  kind,
}: TurnOffScreenLockDialogProps) {
  const [current, setCurrent] = useState("");
  // No refusal code is mapped to a field here. The single field shows `errors.form` whenever
  // `current` has no error of its own, so a refused secret is still told beside the input.
  const { errors, pending, onSubmit } = useValidatedForm(currentLockSchema, {}, async (valid) => {
    // `valid` holds `current` and nothing else, which is the whole payload.
    await rpcClient.call("lock.clear", valid);
    toast.success("Screen lock is off.");
    onOpenChange(false);
  });
  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      title="Turn off the screen lock?"
      description="Velmora then opens without asking."
      submitLabel="Turn off"
      tone="danger"
      pending={pending}
      onSubmit={onSubmit({ current })}
    >
      <Field label={`Current ${lockKindInText(kind)}`} error={errors.current ?? errors.form}>
        <LockSecretInput
          kind={kind}
          isCurrent
          autoFocus
          value={current}
          onValueChange={setCurrent}
        />
      </Field>
    </FormDialog>
  );
}
