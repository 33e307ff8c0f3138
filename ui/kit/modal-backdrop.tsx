import { Dialog } from "@base-ui/react/dialog";
import { createContext, use } from "react";
import { classNames } from "./class-names.ts";
import { backdropClass } from "./popup-rules.ts";

/** True within a dialog: those opened from there darken the window less, since it is dark already. */
export const InsideDialog = createContext(false);

/** What lies between a dialog and the window behind it. */
export function ModalBackdrop() {
  const isNested = use(InsideDialog);
  return (
    <Dialog.Backdrop
      forceRender
      className={classNames(
        backdropClass,
        isNested && "opacity-60 data-ending-style:opacity-0 data-starting-style:opacity-0",
      )}
    />
  );
}
