/*
 * Draws the modal shell that a viewer fills with its own content: backdrop, popup, top buttons and
 * an optional details panel. It keeps no open state of its own; the caller passes what is open and
 * is told of each wish to change it. Escape and the other ways in which the dialog dismisses
 * itself, a click on the bare popup and the Close button all end in the same onClose. The shown
 * index goes to the render functions for actions and details, so both speak of the same entry.
 */
import { Dialog as Kit } from "@base-ui/react/dialog";
import { Info, X } from "lucide-react";
import { type ComponentProps, type ReactNode, useRef } from "react";
import { classNames } from "./class-names.ts";
import { IconButton } from "./icon-button.tsx";

/** What the viewers of pictures and of clips have in common. */
export interface ViewerProps {
  /** The entry to show, or null for closed. */
  index: number | null;
  /**
   * Gets the index of another entry when paging, and null when the viewer should close.
   */
  onIndexChange: (index: number | null) => void;
  /** Controls for the shown entry, before Details and Close. */
  actions?: (index: number) => ReactNode;
  /** What the details panel says of the shown entry. */
  details?: (index: number) => ReactNode;
  /**
   * Held by the caller; the Details button only asks for the opposite through onDetailsOpenChange.
   */
  detailsOpen?: boolean;
  onDetailsOpenChange?: (open: boolean) => void;
  /** What has the focus afterwards, if not the button that opened it. */
  finalFocus?: ComponentProps<typeof Kit.Popup>["finalFocus"];
}

/**
 * A nullable index is replaced by separate open and shown values, so the frame has a number to
 * render with even while it is closed.
 */
interface ViewerFrameProps extends Omit<ViewerProps, "index" | "onIndexChange"> {
  label: string;
  open: boolean;
  onClose: () => void;
  shown: number;
  detailsClassName?: string;
  /**
   * Sits on the popup, so it also gets keys that bubble up from the content and the buttons.
   */
  onKeyDown: ComponentProps<"div">["onKeyDown"];
  children: ReactNode;
}

/** A viewer over the whole window: the backdrop, the buttons at the top, the details. */
export function ViewerFrame({
  label,
  open,
  onClose,
  shown,
  actions,
  details,
  detailsOpen = false,
  onDetailsOpenChange,
  detailsClassName,
  finalFocus,
  onKeyDown,
  children,
}: ViewerFrameProps) {
  // The popup itself takes the first focus, so no button is highlighted on opening and the
  // viewer's keys work at once.
  const popup = useRef<HTMLDivElement>(null);
  // Only a change to closed is passed on, since opening is up to the caller. The click test
  // compares target and currentTarget because clicks on the children bubble up to the popup as
  // well.
  return (
    <Kit.Root open={open} onOpenChange={(next) => !next && onClose()}>
      <Kit.Portal>
        <Kit.Backdrop
          forceRender
          className="app-no-drag fixed inset-0 z-(--vm-layout-z-modal) bg-[color-mix(in_srgb,var(--vm-background)_95%,transparent)] backdrop-blur-md transition-opacity duration-160 data-ending-style:opacity-0 data-starting-style:opacity-0"
        />
        <Kit.Popup
          ref={popup}
          aria-label={label}
          initialFocus={popup}
          finalFocus={finalFocus}
          onKeyDown={onKeyDown}
          onClick={(event) => event.target === event.currentTarget && onClose()}
          className="app-no-drag fixed inset-0 z-(--vm-layout-z-modal) overflow-hidden outline-none transition-[opacity,scale] duration-160 data-ending-style:scale-98 data-ending-style:opacity-0 data-starting-style:scale-98 data-starting-style:opacity-0"
        >
          {children}
          <div className="absolute top-4 right-4 flex items-center gap-2">
            {actions?.(shown)}
            {details && (
              <IconButton
                icon={Info}
                label="Details"
                size="lg"
                floating
                tooltip="bottom"
                aria-pressed={detailsOpen}
                onClick={() => onDetailsOpenChange?.(!detailsOpen)}
              />
            )}
            <IconButton
              icon={X}
              label="Close"
              size="lg"
              iconSize="md"
              floating
              tooltip="bottom"
              onClick={onClose}
            />
          </div>
          {details && detailsOpen && (
            <aside
              aria-label="Details"
              className={classNames(
                "absolute top-18 right-4 max-h-[calc(100dvh-88px)] w-80 overflow-y-auto overscroll-contain rounded-lg border border-border bg-surface-popover p-4 shadow-popover",
                "narrow:inset-x-4 narrow:top-auto narrow:bottom-4 narrow:w-auto",
                detailsClassName,
              )}
            >
              {details(shown)}
            </aside>
          )}
        </Kit.Popup>
      </Kit.Portal>
    </Kit.Root>
  );
}
