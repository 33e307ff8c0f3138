/*
 * Shows the search palette in a modal dialog and decides where the focus goes once it closes. The
 * open state is in the shared store, so menus and shortcuts can open it too. The search calls back
 * to close the palette or to open one of two further dialogs, which are rendered beside it. Two
 * refs carry what the closing needs to know: whether a chat was chosen, and what had the focus
 * before.
 */
import { Dialog } from "@base-ui/react/dialog";
import { useRef } from "react";
import { useUiStore } from "../../client/ui-store.ts";
import { useDialogState } from "../../client/use-dialog-state.ts";
import { classNames } from "../../kit/class-names.ts";
import { ModalBackdrop } from "../../kit/modal-backdrop.tsx";
import { DecideDialog } from "../decide-dialog.ts";
import { JoinCoopDialog } from "../join-coop-dialog.tsx";
import { LazyDialog } from "../lazy-dialog.tsx";
import { PaletteSearch } from "./palette-search.tsx";

/** One field that finds conversations and what the app can do. */
export function CommandPalette() {
  const isOpen = useUiStore((state) => state.paletteOpen);
  const setOpen = useUiStore((state) => state.setPaletteOpen);
  // Kept out here because the search goes away with the palette, while these dialogs have to stay
  // open after it.
  const joining = useDialogState();
  const deciding = useDialogState();
  // A ref, since it is read only on closing and needs no new render.
  const opensChat = useRef(false);
  /** The field takes the focus too early for the dialog to know who had it. */
  const before = useRef<EventTarget | null>(null);
  const focusAfter = () => {
    // The page that had the focus is gone by then.
    if (opensChat.current)
      return document.querySelector<HTMLElement>('main textarea[aria-label="Message"]');
    // Nothing may have had the focus before, or something that can't be focused again; `true`
    // leaves the choice to the dialog.
    return before.current instanceof HTMLElement ? before.current : true;
  };
  return (
    <>
      <Dialog.Root
        open={isOpen}
        onOpenChange={(open) => {
          // Reached when the dialog itself closes, as on Escape. Without the reset, a chat opened
          // from the palette earlier would still draw the focus to the message field.
          opensChat.current = false;
          setOpen(open);
        }}
      >
        <Dialog.Portal>
          <ModalBackdrop />
          <Dialog.Popup
            aria-label="Search"
            finalFocus={focusAfter}
            onFocus={({ currentTarget, relatedTarget }) => {
              // Focus events bubble in React, so moves between elements inside arrive here too.
              // Only a move from outside says who had the focus before.
              if (!currentTarget.contains(relatedTarget)) before.current = relatedTarget;
            }}
            className={classNames(
              "app-no-drag fixed top-[146px] left-1/2 z-(--vm-layout-z-modal) -translate-x-1/2 narrow:top-14",
              "h-[min(582px,100dvh-170px)] w-(--vm-layout-palette-width) max-w-[calc(100vw-32px)] narrow:h-[min(582px,100dvh-80px)]",
              "overflow-hidden rounded-[14px] border border-border bg-surface-popover text-base shadow-popover outline-none",
              "transition-[opacity,scale] duration-140 ease-out data-ending-style:scale-98 data-ending-style:opacity-0 data-starting-style:scale-98 data-starting-style:opacity-0",
            )}
          >
            <PaletteSearch
              close={(toChat) => {
                // Set before closing, so that the value is in place when the dialog asks where to
                // put the focus.
                opensChat.current = toChat;
                setOpen(false);
              }}
              join={joining.show}
              decide={deciding.show}
            />
          </Dialog.Popup>
        </Dialog.Portal>
      </Dialog.Root>
      <JoinCoopDialog open={joining.open} onOpenChange={joining.onOpenChange} />
      <LazyDialog state={deciding} dialog={DecideDialog} />
    </>
  );
}
