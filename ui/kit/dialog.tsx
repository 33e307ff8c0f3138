import { Dialog as Kit } from "@base-ui/react/dialog";
import { X } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { classNames } from "./class-names.ts";
import { DialogFrame, type DialogFrameProps } from "./dialog-frame.tsx";
import { IconButton } from "./icon-button.tsx";

/** Owns whether the dialog is open. */
export const DialogRoot = Kit.Root;
export const DialogTrigger = Kit.Trigger;
/** Closes the dialog around it: `<DialogClose render={<Button>Cancel</Button>} />`. */
export const DialogClose = Kit.Close;
/** For a `DialogFrame`: the heading that names it. */
export const DialogTitle = Kit.Title;

export interface DialogProps extends Omit<DialogFrameProps, "title"> {
  title: ReactNode;
  description?: ReactNode;
}

/** A dialog with its title and its Close button; stands in a `DialogRoot`. */
export function Dialog({
  title,
  description,
  width = 520,
  className,
  children,
  ...rest
}: DialogProps) {
  return (
    <DialogFrame {...rest} width={width} className={classNames("p-6", className)}>
      <Kit.Title className="pr-10 text-lg font-semibold tracking-[-0.01em]">{title}</Kit.Title>
      {description && (
        <Kit.Description className="mt-2 text-base text-secondary">{description}</Kit.Description>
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
    </DialogFrame>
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
