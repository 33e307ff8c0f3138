/*
 * Lays out the open panes, either placed by the layout or, as a sheet, one at a time over the full
 * area. Each pane gets a frame with its placement, visibility and the ways to change or close it.
 * During a drag only element styles are moved, and the layout itself changes through `dispatch`.
 */
import { Fragment, type ReactNode, useRef } from "react";
import { useElementSize } from "../../client/use-element-size.ts";
import type { PaneFrameInfo } from "./pane-frame.tsx";
import { fullPanePlacement, panePlacement, placementOfElement } from "./pane-geometry.ts";
import { type PaneId, paneKinds } from "./pane-kinds.ts";
import type { PaneAction, PaneLayoutState } from "./pane-layout.ts";
import { PaneSplitters } from "./pane-splitters.tsx";

export interface PaneDockProps {
  /** As it is shown. */
  layout: PaneLayoutState;
  /** One pane at a time, over everything. */
  sheet: boolean;
  dispatch: (action: PaneAction) => void;
  onClose: (pane: PaneId) => void;
  renderPane: (frame: PaneFrameInfo) => ReactNode;
}

/** The open panes. They stay in one order in the page, wherever they are placed, and so keep their state. */
export function PaneDock({ layout, sheet, dispatch, onClose, renderPane }: PaneDockProps) {
  const { ref: measureRef, width, height } = useElementSize();
  const dock = useRef<HTMLDivElement>(null);
  const { maximized, active } = layout;
  // Follows the fixed order of `paneKinds`, not that of the columns, so moving a pane changes its
  // style and not its place among its siblings.
  const open = paneKinds.filter((pane) => layout.columns.some((column) => column.includes(pane)));

  // Hidden panes are still rendered. In a sheet only the active one shows; otherwise a maximized
  // pane hides the rest, and with none maximized all show.
  const frameOf = (pane: PaneId): PaneFrameInfo => ({
    pane,
    style: sheet ? fullPanePlacement : panePlacement(layout, pane),
    hidden: sheet ? active !== pane : maximized !== null && maximized !== pane,
    maximized: !sheet && maximized === pane,
    canMaximize: !sheet,
    others: open.length - 1,
    sheet,
    dispatch,
    close: () => onClose(pane),
  });
  /** A drag moves boxes, not the page's state. */
  const preview = (previewed: PaneLayoutState) => {
    // Only direct children whose id starts with `pane-` or `dock-` are moved. Numbers become
    // pixels, so 8 is written as `8px`, and other values are written as they are.
    for (const child of dock.current?.children ?? []) {
      if (!(child instanceof HTMLElement) || !/^(pane|dock)-/.test(child.id)) continue;
      for (const [side, value] of Object.entries(placementOfElement(previewed, child.id)))
        child.style.setProperty(side, typeof value === "number" ? `${value}px` : String(value));
    }
  };

  return (
    <div
      ref={(element) => {
        // One element serves two refs: the preview walks its children, and the measuring hook
        // reads its size. Passing on the result keeps any cleanup function within React's reach.
        dock.current = element;
        return measureRef(element);
      }}
      className="relative size-full"
    >
      {open.map((pane) => (
        <Fragment key={pane}>{renderPane(frameOf(pane))}</Fragment>
      ))}
      {!sheet && maximized === null && (
        <PaneSplitters
          layout={layout}
          width={width}
          height={height}
          onPreview={preview}
          dispatch={dispatch}
        />
      )}
    </div>
  );
}
