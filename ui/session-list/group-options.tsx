/*
 * Shows the options button of a sidebar group together with the two dialogs that its menu opens.
 * Menu entries only switch a dialog on; the server is called when that dialog is submitted or
 * confirmed. The dialogs stand beside the menu rather than in its content, so they don't go away
 * with it when it closes. Renaming hands the promise of its call to NameDialog, while deleting
 * turns a failure into a toast here.
 */
import type { SessionGroup } from "@velmora/protocol/domain";
import { Ellipsis, Pencil, Trash2 } from "lucide-react";
import { rpcClient } from "../client/rpc-client.ts";
import { toastError } from "../client/toast-error.ts";
import { useDialogState } from "../client/use-dialog-state.ts";
import { ConfirmDialog } from "../kit/confirm-dialog.tsx";
import { MenuContent, MenuItem, MenuRoot, MenuSeparator, MenuTrigger } from "../kit/menu.tsx";
import { NameDialog } from "../kit/name-dialog.tsx";
import { HeaderButton } from "./header-button.tsx";

export interface GroupOptionsProps {
  group: SessionGroup;
  /**
   * In the singular, since the dialog adds the `s` itself: `session` becomes `sessions`.
   */
  noun: string;
}

export function GroupOptions({ group: { id, name }, noun }: GroupOptionsProps) {
  const renaming = useDialogState();
  const deleting = useDialogState();
  return (
    <>
      <MenuRoot>
        <MenuTrigger render={<HeaderButton icon={Ellipsis} label={`Options for ${name}`} />} />
        <MenuContent>
          <MenuItem icon={Pencil} onClick={renaming.show}>
            Rename group
          </MenuItem>
          <MenuSeparator />
          <MenuItem icon={Trash2} danger onClick={deleting.show}>
            Delete group
          </MenuItem>
        </MenuContent>
      </MenuRoot>
      <NameDialog
        open={renaming.open}
        onOpenChange={renaming.onOpenChange}
        title="Rename group"
        label="Group name"
        confirm="Save"
        initial={name}
        onSubmit={(next) => rpcClient.call("groups.update", { id, name: next })}
      />
      <ConfirmDialog
        open={deleting.open}
        onOpenChange={deleting.onOpenChange}
        title={`Delete ${name}?`}
        description={`Its ${noun}s aren’t deleted: they go back to Ungrouped.`}
        confirmLabel="Delete group"
        onConfirm={() => rpcClient.call("groups.delete", { id }).catch(toastError)}
      />
    </>
  );
}
