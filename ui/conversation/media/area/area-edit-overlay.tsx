/*
 * Puts the editor in a dialog that its parent controls: a request to close goes to onClose, and
 * open changes only through the parent.
 */
import { DialogRoot } from "../../../kit/dialog.tsx";
import { AreaEditDialog, type AreaEditDialogProps } from "./area-edit-dialog.tsx";

interface Props extends AreaEditDialogProps {
  open: boolean;
}

export function AreaEditOverlay({ open, ...dialog }: Props) {
  return (
    <DialogRoot open={open} onOpenChange={(next) => !next && dialog.onClose()}>
      <AreaEditDialog {...dialog} />
    </DialogRoot>
  );
}
