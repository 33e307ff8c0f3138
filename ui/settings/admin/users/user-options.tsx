/*
 * Offers a menu for one account, with the dialogs that its entries lead to. Enabling or disabling
 * happens at once, while a reset or a deletion is confirmed first. Each change goes through
 * userAction, so a refusal shows as a toast and the list is asked again. A reset goes one step
 * further: its answer holds the temporary password, which opens a third dialog.
 */
import type { UserSummary } from "@velmora/protocol/accounts";
import { useState } from "react";
import { rpcClient } from "../../../client/rpc-client.ts";
import { useDialogState } from "../../../client/use-dialog-state.ts";
import { Button } from "../../../kit/button.tsx";
import { ConfirmDialog } from "../../../kit/confirm-dialog.tsx";
import { Dialog, DialogClose, DialogFooter, DialogRoot } from "../../../kit/dialog.tsx";
import { MenuItem, MenuSeparator } from "../../../kit/menu.tsx";
import { OptionsMenu } from "../../../kit/options-menu.tsx";
import { TemporaryPasswordNote } from "./temporary-password-note.tsx";
import { userAction } from "./use-users.ts";

/** What an admin can do with somebody else's account. */
export function UserOptions({ user }: { user: UserSummary }) {
  // disabled comes from the list and isn't copied into state, so the entry's word and the value it
  // sends change together once the list is read again.
  const { id, name, disabled } = user;
  // Each confirmation has its own state, and both dialogs stay outside the menu, so they don't
  // depend on its content being shown.
  const resetting = useDialogState();
  const deleting = useDialogState();
  // Serves as the open state of the password dialog too: null is closed. Closing sets it back to
  // null, which also drops the password from memory here.
  const [password, setPassword] = useState<string | null>(null);

  // Runs on confirmation, not on the menu entry, which just opens the question.
  const reset = async () => {
    const answer = await userAction(() => rpcClient.call("users.resetPassword", { id }));
    // userAction gives undefined after a refusal, which it has shown already, so no password
    // dialog opens then.
    if (answer) setPassword(answer.temporaryPassword);
  };
  return (
    <>
      <OptionsMenu label={`${name} options`}>
        <MenuItem onClick={resetting.show}>Reset password…</MenuItem>
        <MenuItem
          onClick={() =>
            userAction(() => rpcClient.call("users.update", { id, disabled: !disabled }))
          }
        >
          {disabled ? "Enable" : "Disable"}
        </MenuItem>
        <MenuSeparator />
        <MenuItem danger onClick={deleting.show}>
          Delete…
        </MenuItem>
      </OptionsMenu>
      <ConfirmDialog
        open={resetting.open}
        onOpenChange={resetting.onOpenChange}
        title={`Reset ${name}’s password?`}
        description="They are signed out everywhere. You get a temporary password to give them, and they choose a new one when they sign in with it."
        confirmLabel="Reset password"
        onConfirm={reset}
      />
      <ConfirmDialog
        open={deleting.open}
        onOpenChange={deleting.onOpenChange}
        title={`Delete ${name}?`}
        description={`${name}’s chats, projects and files are deleted with the account. This can’t be undone.`}
        onConfirm={() => userAction(() => rpcClient.call("users.delete", { id }))}
      />
      <DialogRoot open={password !== null} onOpenChange={(open) => !open && setPassword(null)}>
        <Dialog title="Temporary password" width={440}>
          {password !== null && <TemporaryPasswordNote user={user} password={password} />}
          <DialogFooter>
            <DialogClose render={<Button variant="primary">Done</Button>} />
          </DialogFooter>
        </Dialog>
      </DialogRoot>
    </>
  );
}
