/*
 * Draws a draggable border in each gutter between neighbouring columns and between neighbouring
 * panes of a column. While one is dragged, onPreview receives a whole layout with the new shares;
 * on release, the same shares go to dispatch as a resize action. Splitters work with the fraction
 * of a pair, and the pixel size of the dock is needed to turn the least sizes into limits for it.
 */
import { Splitter } from "../../kit/splitter.tsx";
import { pairFraction, pairTotal, resizePair } from "./fractions.ts";
import { columnSplitterPlacement, rowSplitterPlacement } from "./pane-geometry.ts";
import type { PaneAction, PaneLayoutState } from "./pane-layout.ts";

/**
 * Must equal the gutter of the placements, or the limits would be worked out from other lengths
 * than those drawn.
 */
const gutter = 8;
const leastColumnWidth = 320;
const leastPaneHeight = 120;

interface Props {
  layout: PaneLayoutState;
  /** Of the dock, in pixels. */
  width: number;
  height: number;
  onPreview: (layout: PaneLayoutState) => void;
  dispatch: (action: PaneAction) => void;
}

/** The borders between panes. */
export function PaneSplitters({ layout, width, height, onPreview, dispatch }: Props) {
  const { columns, widths, heights } = layout;
  // One splitter fewer than columns, with index naming the column on its left. The id carries that
  // index for placementOfElement, while the key names a pane.
  const columnSplitters = columns.slice(1).map((_, index) => {
    // Pixels the two neighbours share: of 1000 with three columns, 984 remain after two gutters,
    // and the pair has its part of those.
    const length = (width - (columns.length - 1) * gutter) * pairTotal(widths, index);
    return (
      <Splitter
        key={`col-${columns[index]?.[0]}`}
        id={`dock-col-${index}`}
        orientation="vertical"
        label="Resize columns"
        controls={`pane-${columns[index]?.[0]}`}
        style={{ position: "absolute", ...columnSplitterPlacement(layout, index) }}
        value={pairFraction(widths, index)}
        {...limits(length, leastColumnWidth)}
        measure={() => length}
        onPreview={(value) => onPreview({ ...layout, widths: resizePair(widths, index, value) })}
        onCommit={(value) =>
          dispatch({ type: "resizeColumns", widths: resizePair(widths, index, value) })
        }
        onReset={() => dispatch({ type: "resetColumns" })}
      />
    );
  });
  const rowSplitters = columns.flatMap((panes, column) =>
    panes.slice(1).map((_, row) => {
      const own = heights[column] ?? [];
      const length = (height - (panes.length - 1) * gutter) * pairTotal(own, row);
      // Used for preview and commit alike, so releasing keeps what was shown.
      const resized = (value: number) => resizePair(own, row, value);
      return (
        <Splitter
          key={`row-${panes[row]}`}
          id={`dock-row-${column}-${row}`}
          orientation="horizontal"
          label="Resize panes"
          controls={`pane-${panes[row]}`}
          style={{ position: "absolute", ...rowSplitterPlacement(layout, column, row) }}
          value={pairFraction(own, row)}
          {...limits(length, leastPaneHeight)}
          measure={() => length}
          onPreview={(value) =>
            onPreview({ ...layout, heights: heights.with(column, resized(value)) })
          }
          onCommit={(value) => dispatch({ type: "resizeRows", column, heights: resized(value) })}
          onReset={() => dispatch({ type: "resetRows", column })}
        />
      );
    }),
  );
  return [...columnSplitters, ...rowSplitters];
}

/** Each of two neighbours keeps its least length for as long as both have it. */
function limits(length: number, least: number) {
  // Of 1000 pixels a least of 320 gives 0.32 to 0.68. Of 500 it would be 0.64, so both limits
  // become 0.5 and the border can't move. The floor of 1 avoids dividing by zero before the dock
  // has a size.
  const min = Math.min(0.5, least / Math.max(length, 1));
  return { min, max: 1 - min };
}
