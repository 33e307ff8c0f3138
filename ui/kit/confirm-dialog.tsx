/*
 * Asks for confirmation before running an action that may take time. Confirming sets a running
 * flag, awaits `onConfirm` and asks the parent to close through `onOpenChange`; if the action
 * throws, that request is skipped and the dialog stays up. While the flag is set, close requests
 * from the dialog itself are dropped. The parent owns `open`.
 */
import { AlertDialog as Kit } from "@base-ui/react/alert-dialog";
import { type ReactNode, useRef, useState } from "react";
import { Button, type ButtonProps } from "./button.tsx";
import { classNames } from "./class-names.ts";
import { ModalBackdrop } from "./modal-backdrop.tsx";
import { dialogPopupClass } from "./popup-rules.ts";

export interface ConfirmDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  title: ReactNode;
  description?: ReactNode;
  confirmLabel?: string;
  cancelLabel?: string;
  tone?: ButtonProps["variant"];
  /** The dialog waits for it, and stays open if it throws. It shows its own failure. */
  onConfirm: () => unknown;
  className?: string;
}

export function ConfirmDialog({
  open,
  onOpenChange,
  title,
  description,
  confirmLabel = "Delete",
  cancelLabel = "Cancel",
  tone = "danger",
  onConfirm,
  className,
}: ConfirmDialogProps) {
  const [running, setRunning] = useState(false);
  const confirmButton = useRef<HTMLButtonElement>(null);

  // Calls `onOpenChange` directly, because the guard on the root would still see `running` as true
  // and drop the request.
  const confirm = async () => {
    setRunning(true);
    try {
      await onConfirm();
      onOpenChange(false);
    } catch {
      // It told the person why, and can be tried again.
    }
    // Reached after success and failure alike, since the catch swallows the error. Without it, a
    // failed attempt would leave Cancel disabled and the dialog impossible to close.
    setRunning(false);
  };

  return (
    <Kit.Root open={open} onOpenChange={(next) => !running && onOpenChange(next)}>
      <Kit.Portal>
        <ModalBackdrop />
        <Kit.Popup
          initialFocus={confirmButton}
          className={classNames(dialogPopupClass, "w-100 p-5", className)}
        >
          <Kit.Title className="text-md font-semibold">{title}</Kit.Title>
          {description && (
            <Kit.Description className="mt-1 text-base text-secondary">
              {description}
            </Kit.Description>
          )}
          <div className="mt-4 flex justify-end gap-2">
            <Kit.Close render={<Button disabled={running}>{cancelLabel}</Button>} />
            <Button ref={confirmButton} variant={tone} loading={running} onClick={confirm}>
              {confirmLabel}
            </Button>
          </div>
        </Kit.Popup>
      </Kit.Portal>
    </Kit.Root>
  );
}
