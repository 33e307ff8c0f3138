import { Dialog as Kit } from "@base-ui/react/dialog";
import { X } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { classNames } from "./class-names.ts";
import { IconButton } from "./icon-button.tsx";
import { InsideDialog, ModalBackdrop } from "./modal-backdrop.tsx";
import { dialogPopupClass } from "./popup-rules.ts";

/** Owns whether the dialog is open. */
export const DialogRoot = Kit.Root;
export const DialogTrigger = Kit.Trigger;
/** Closes the dialog around it: `<DialogClose render={<Button>Cancel</Button>} />`. */
export const DialogClose = Kit.Close;

export interface DialogProps extends Omit<ComponentProps<typeof Kit.Popup>, "title" | "className"> {
  title: ReactNode;
  description?: ReactNode;
  /** In pixels; a narrow window makes it narrower. */
  width?: number;
  className?: string;
}

/** A dialog's backdrop, frame, title and Close button; stands in a `DialogRoot`. */
export function Dialog({
  title,
  description,
  width = 520,
  className,
  style,
  children,
  ...rest
}: DialogProps) {
  return (
    <Kit.Portal>
      <ModalBackdrop />
      <Kit.Popup
        {...rest}
        style={{ width, ...style }}
        className={classNames(dialogPopupClass, "p-6", className)}
      >
        <InsideDialog value={true}>
          <Kit.Title className="pr-10 text-lg font-semibold tracking-[-0.01em]">{title}</Kit.Title>
          {description && (
            <Kit.Description className="mt-2 text-base text-secondary">
              {description}
            </Kit.Description>
          )}
          <div className="mt-6">{children}</div>
          <Kit.Close
            render={
              <IconButton
                icon={X}
                iconSize="md"
                label="Close"
                tooltip="none"
                className="absolute top-5.5 right-4"
              />
            }
          />
        </InsideDialog>
      </Kit.Popup>
    </Kit.Portal>
  );
}

/** The buttons at the foot of a dialog. */
export function DialogFooter({ className, ...rest }: ComponentProps<"div">) {
  return (
    <div
      {...rest}
      className={classNames("mt-6 flex flex-wrap items-center justify-end gap-2", className)}
    />
  );
}
