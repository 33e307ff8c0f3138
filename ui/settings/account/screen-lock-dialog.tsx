/*
 * Sets up or changes the screen lock in one form. Whether `currentKind` is null decides the
 * wording, whether the secret in use is asked for and whether it is submitted. The fields are
 * local state; at submit they pass through `screenLockSchema`, and the validated values go to
 * `lock.set`. Refusals come back as `errors`, shown at the field they concern or in the dialog as
 * a whole.
 */
import type { ScreenLockKind } from "@velmora/protocol/accounts";
import { useState } from "react";
import { toast } from "sonner";
import { rpcClient } from "../../client/rpc-client.ts";
import { useValidatedForm } from "../../client/use-validated-form.ts";
import { Field } from "../../kit/field.tsx";
import { FormDialog } from "../../kit/form-dialog.tsx";
import { SegmentedControl } from "../../kit/segmented-control.tsx";
import { lockKindInText } from "./lock-kind.ts";
import { LockSecretInput } from "./lock-secret-input.tsx";
import { screenLockSchema } from "./screen-lock-schema.ts";

const kinds = [
  { value: "pin", label: "PIN" },
  { value: "password", label: "Password" },
] as const;

/** Where the backend's refusals belong. */
const fieldOfCode = { wrong_secret: "current", rate_limited: "current", invalid_lock: "secret" };

interface ScreenLockDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** Of the lock in place, if there is one. */
  currentKind: ScreenLockKind | null;
}

export function ScreenLockDialog({ open, onOpenChange, currentKind }: ScreenLockDialogProps) {
  // Read at mount only, so a later change of `currentKind` doesn't move the choice. A caller that
  // wants a fresh form must mount the dialog anew, as a new `key` does.
  const [kind, setKind] = useState<ScreenLockKind>(currentKind ?? "pin");
  const [current, setCurrent] = useState("");
  const [secret, setSecret] = useState("");
  const [confirm, setConfirm] = useState("");

  const { errors, pending, onSubmit } = useValidatedForm(
    screenLockSchema,
    fieldOfCode,
    async (valid) => {
      // `confirm` served the validation alone and isn't sent.
      const lock = { kind: valid.kind, secret: valid.secret };
      // For a first lock the `current` key is absent from the call, not present and undefined.
      await rpcClient.call("lock.set", {
        lock,
        ...(valid.current !== undefined && { current: valid.current }),
      });
      // Reached once the call has resolved; a rejection skips both the notice and the closing.
      toast.success(
        currentKind
          ? `Screen lock ${lockKindInText(kind)} changed.`
          : "Screen lock is on. Velmora locks when it starts and when you lock it.",
      );
      onOpenChange(false);
    },
  );

  // What was typed as a PIN is no start for a password, so a switch empties both new fields.
  // `current` stays, since it belongs to the lock in place, whose kind this choice doesn't alter.
  const chooseKind = (next: ScreenLockKind) => {
    setKind(next);
    setSecret("");
    setConfirm("");
  };

  // The input of the new secret is keyed by `kind`, so a switch mounts a new one instead of
  // handing the old one another kind. Focus is asked for by the current secret if there is one,
  // else by the new.
  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      title={currentKind ? "Change the screen lock" : "Set up a screen lock"}
      description="It hides Velmora until you enter it. Your data on this computer is not encrypted by it."
      submitLabel={currentKind ? "Change" : "Turn on"}
      pending={pending}
      onSubmit={onSubmit({ kind, secret, confirm, ...(currentKind && { current }) })}
      error={errors.form}
    >
      {currentKind && (
        <Field label={`Current ${lockKindInText(currentKind)}`} error={errors.current}>
          <LockSecretInput
            kind={currentKind}
            isCurrent
            autoFocus
            value={current}
            onValueChange={setCurrent}
          />
        </Field>
      )}
      <SegmentedControl
        aria-label="Lock with"
        items={kinds}
        value={kind}
        onValueChange={chooseKind}
        className="self-start"
      />
      <Field
        label={`New ${lockKindInText(kind)}`}
        description={kind === "pin" ? "4 to 8 digits." : "At least 6 characters."}
        error={errors.secret}
      >
        <LockSecretInput
          key={kind}
          kind={kind}
          autoFocus={!currentKind}
          value={secret}
          onValueChange={setSecret}
        />
      </Field>
      <Field label={`Confirm ${lockKindInText(kind)}`} error={errors.confirm}>
        <LockSecretInput kind={kind} value={confirm} onValueChange={setConfirm} />
      </Field>
    </FormDialog>
  );
}
