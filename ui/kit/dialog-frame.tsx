import { Dialog as Kit } from "@base-ui/react/dialog";
import type { ComponentProps } from "react";
import { classNames } from "./class-names.ts";
import { InsideDialog, ModalBackdrop } from "./modal-backdrop.tsx";
import { dialogPopupClass } from "./popup-rules.ts";

export interface DialogFrameProps extends Omit<ComponentProps<typeof Kit.Popup>, "className"> {
  /** In pixels; a narrow window makes it narrower. */
  width?: number;
  className?: string;
}

/** The bare surface of a dialog, for those with a layout of their own. They need an `aria-label`. */
export function DialogFrame({ width, className, style, children, ...rest }: DialogFrameProps) {
  return (
    <Kit.Portal>
      <ModalBackdrop />
      <Kit.Popup
        {...rest}
        style={{ width, ...style }}
        className={classNames(dialogPopupClass, className)}
      >
        <InsideDialog value={true}>{children}</InsideDialog>
      </Kit.Popup>
    </Kit.Portal>
  );
}
