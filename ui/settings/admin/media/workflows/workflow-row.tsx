/*
 * Shows one workflow with its mapping in brief and buttons to edit or remove it. Editing is passed
 * straight to the parent, while removing first asks in a dialog whose open state lives in the row.
 * The row never takes itself out of the list: it goes when the parent renders without it.
 */
import type { ImageWorkflow } from "@velmora/protocol/images";
import { Pencil, Trash2 } from "lucide-react";
import { useState } from "react";
import { toastError } from "../../../../client/toast-error.ts";
import { ConfirmDialog } from "../../../../kit/confirm-dialog.tsx";
import { IconButton } from "../../../../kit/icon-button.tsx";
import { SETTING_LIST_ROW_CLASS } from "../../../../kit/icon-tile.tsx";
import { mappingSummary } from "./workflow-inputs.ts";

interface WorkflowRowProps {
  workflow: ImageWorkflow;
  onEdit: () => void;
  /**
   * Has to reject when removing fails, or the row can't tell anyone.
   */
  onRemove: () => Promise<void>;
}

export function WorkflowRow({ workflow, onEdit, onRemove }: WorkflowRowProps) {
  const { name } = workflow;
  const [removing, setRemoving] = useState(false);
  const remove = async () => {
    try {
      await onRemove();
    } catch (error) {
      toastError(error);
      // Thrown again after the toast so that the confirm dialog sees a failed promise and doesn't
      // take the removal for done.
      throw error;
    }
  };
  return (
    <div className={SETTING_LIST_ROW_CLASS}>
      <div className="min-w-0 flex-1">
        <p className="truncate font-name">{name}</p>
        <p className="truncate text-sm text-muted">{mappingSummary(workflow)}</p>
      </div>
      <IconButton icon={Pencil} label={`Edit the mapping of ${name}`} onClick={onEdit} />
      <IconButton icon={Trash2} label={`Remove ${name}`} onClick={() => setRemoving(true)} />
      <ConfirmDialog
        open={removing}
        onOpenChange={setRemoving}
        title={`Remove ${name}?`}
        description="It leaves the image model picker. Images it already made stay in their chats."
        confirmLabel="Remove"
        onConfirm={remove}
      />
    </div>
  );
}
