/*
 * Asks for a name, registers a passkey under it and lets the caller refresh before closing. The
 * steps run inside one error handler, so whatever fails shows under the name field and leaves the
 * dialog open.
 */
import { useState } from "react";
import { toast } from "sonner";
import { addPasskey } from "../../client/passkeys.ts";
import { useActionError } from "../../client/use-action-error.ts";
import { Field } from "../../kit/field.tsx";
import { FormDialog } from "../../kit/form-dialog.tsx";
import { TextInput } from "../../kit/text-input.tsx";
import { clientLabel } from "./client-label.ts";

interface AddPasskeyDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /**
   * Awaited before the dialog closes, so the caller can bring its list up to date first.
   */
  onAdded: () => Promise<unknown>;
}

export function AddPasskeyDialog({ open, onOpenChange, onAdded }: AddPasskeyDialogProps) {
  // Suggests a name from the browser, such as "Chrome on macOS". Worked out once on mount, so it
  // doesn't overwrite what the person types.
  const [name, setName] = useState(() => clientLabel("web", navigator.userAgent));
  const { error, run } = useActionError();
  const [running, setRunning] = useState(false);

  const add = async () => {
    setRunning(true);
    const added = await run(async () => {
      // Thrown inside the handler so that a name of only spaces shows as a field error, before the
      // browser is asked for anything.
      if (!name.trim()) throw new Error("Name it, so you can tell your passkeys apart.");
      await addPasskey(name.trim());
      await onAdded();
    });
    // Reached after success and failure alike, so a failed try can be repeated.
    setRunning(false);
    if (!added) return;
    toast.success("Passkey added. Use it on the sign-in page.");
    onOpenChange(false);
  };

  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      title="Add a passkey"
      description="Your browser then asks where to keep it: on this device, in your password manager or on a security key."
      submitLabel="Continue"
      pending={running}
      onSubmit={add}
    >
      <Field
        label="Name"
        description="So you can tell your passkeys apart."
        error={error ?? undefined}
      >
        <TextInput
          autoFocus
          maxLength={80}
          value={name}
          onChange={(event) => setName(event.target.value)}
        />
      </Field>
    </FormDialog>
  );
}
