/*
 * Draws the card around a pane's content and turns header clicks, focus and presses into layout
 * changes. The dock hands down a PaneFrameInfo with the placement, the visibility and two ways
 * back: dispatch for layout actions and close for closing. A press or a focus inside the card
 * first marks its pane active, and then the control that was hit does its own work. The card keeps
 * no state, so what it shows changes when the dock passes a new frame.
 */
import { Ellipsis, Maximize2, Minimize2, X } from "lucide-react";
import type { ReactNode } from "react";
import { classNames } from "../../kit/class-names.ts";
import { IconButton } from "../../kit/icon-button.tsx";
import { MenuContent, MenuItem, MenuRoot, MenuSeparator, MenuTrigger } from "../../kit/menu.tsx";
import type { Placement } from "./pane-geometry.ts";
import type { PaneId } from "./pane-kinds.ts";
import type { PaneAction } from "./pane-layout.ts";

/** What the dock tells each pane. */
export interface PaneFrameInfo {
  /**
   * Also becomes the element id, as in pane-files, which the splitters name in their controls and
   * placementOfElement can read back into a place.
   */
  readonly pane: PaneId;
  readonly style: Placement;
  /** Drawn, but neither seen nor reached. */
  readonly hidden: boolean;
  readonly maximized: boolean;
  /**
   * Gates both the menu item and the header button for fullscreen.
   */
  readonly canMaximize: boolean;
  /** How many other panes are open. */
  readonly others: number;
  /** There is room for one pane only. */
  readonly sheet: boolean;
  /**
   * Takes activate, toggleMaximize and closeOthers from the frame; closing goes through close
   * instead.
   */
  readonly dispatch: (action: PaneAction) => void;
  readonly close: () => void;
}

export interface PaneFrameProps {
  frame: PaneFrameInfo;
  title: string;
  /** At the header's left, in place of the title. */
  start?: ReactNode;
  /** The pane's own menu items. */
  menu?: ReactNode;
  /** In place of the menu. */
  actions?: ReactNode;
  /**
   * Added after the frame's own classes.
   */
  className?: string;
  children: ReactNode;
}

export const PaneTitle = ({ children }: { children: ReactNode }) => (
  <h2 className="truncate px-1 font-semibold">{children}</h2>
);

/** A card of the dock: a header with what can be done to it, and its content. */
export function PaneFrame(props: PaneFrameProps) {
  // Both start and actions replace their default by ??, so null counts as not given. With actions
  // set, menu is not drawn and "Close other panes" goes with it, while the fullscreen and close
  // buttons stay in the header.
  const { frame, title, start, menu, actions, className, children } = props;
  const { pane, hidden, maximized, canMaximize, others, dispatch, close } = frame;
  // Runs in the capture phase, so content that stops the event from bubbling still makes its pane
  // active. Repeated calls cost little: paneLayout returns the same object for a pane that is
  // active already.
  const activate = () => dispatch({ type: "activate", pane });
  const toggleMaximize = () => dispatch({ type: "toggleMaximize", pane });
  return (
    <section
      id={`pane-${pane}`}
      aria-label={title}
      style={frame.style}
      inert={hidden}
      onFocusCapture={activate}
      onPointerDownCapture={activate}
      className={classNames(
        "absolute flex flex-col overflow-hidden rounded-lg border bg-surface",
        frame.sheet && "rounded-none border-0",
        hidden && "invisible",
        className,
      )}
    >
      <header className="flex h-[38px] shrink-0 items-center gap-1 border-b border-subtle pr-1.5 pl-2.5">
        <div className="flex min-w-0 flex-1 items-center gap-1">
          {start ?? <PaneTitle>{title}</PaneTitle>}
        </div>
        {actions ?? (
          <MenuRoot>
            <MenuTrigger
              render={<IconButton size="xs" icon={Ellipsis} label={`${title} options`} />}
            />
            <MenuContent align="end">
              {menu}
              {menu && <MenuSeparator />}
              {canMaximize && (
                <MenuItem onClick={toggleMaximize}>
                  {maximized ? "Exit fullscreen" : "Fullscreen"}
                </MenuItem>
              )}
              <MenuItem
                disabled={others === 0}
                onClick={() => dispatch({ type: "closeOthers", pane })}
              >
                Close other panes
              </MenuItem>
              <MenuItem onClick={close}>Close</MenuItem>
            </MenuContent>
          </MenuRoot>
        )}
        {canMaximize && (
          <IconButton
            size="xs"
            icon={maximized ? Minimize2 : Maximize2}
            label={maximized ? `Exit fullscreen: ${title}` : `Fullscreen ${title}`}
            onClick={toggleMaximize}
            className="narrow:hidden"
          />
        )}
        <IconButton size="xs" icon={X} label={`Close ${title}`} onClick={close} />
      </header>
      <div className="flex min-h-0 flex-1 flex-col">{children}</div>
    </section>
  );
}
