/*
 * Wraps ChangePasswordForm in a dialog, for setting a first password or changing the present one.
 * The form does the work and calls done when it has finished; the dialog supplies the texts and
 * the footer buttons, which follow the form's pending state.
 */
import { toast } from "sonner";
import { queryClient } from "../../client/query-client.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { Button } from "../../kit/button.tsx";
import { Dialog, DialogClose, DialogFooter, DialogRoot } from "../../kit/dialog.tsx";
import { ChangePasswordForm } from "../change-password-form.tsx";

interface PasswordDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /**
   * True when the account has no password yet. It picks the texts here and is passed on to the
   * form.
   */
  first: boolean;
}

export function PasswordDialog({ open, onOpenChange, first }: PasswordDialogProps) {
  // Closes the dialog and shows the toast first, then starts the reload without waiting for it, so
  // a slow server doesn't hold the dialog open.
  const done = () => {
    onOpenChange(false);
    toast.success(first ? "Password set." : "Password changed.");
    // Also covers the list of sign-ins: all others have ended.
    void queryClient.invalidateQueries({ queryKey: queryKeys.account });
  };
  return (
    <DialogRoot open={open} onOpenChange={onOpenChange}>
      <Dialog
        title={first ? "Set a password" : "Change password"}
        description={
          first
            ? "The desktop app signs in with it. You stay signed in here."
            : "You stay signed in here. Everywhere else you are signed out."
        }
        width={420}
      >
        <ChangePasswordForm
          first={first}
          onDone={done}
          actions={(pending) => (
            <DialogFooter className="mt-2">
              <DialogClose render={<Button disabled={pending}>Cancel</Button>} />
              <Button type="submit" variant="primary" loading={pending}>
                {first ? "Set password" : "Change password"}
              </Button>
            </DialogFooter>
          )}
        />
      </Dialog>
    </DialogRoot>
  );
}
