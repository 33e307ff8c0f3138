/*
 * Draws a row of session cells with a splitter between neighbours. Each cell but the last has a
 * width computed from its share of the row; the last fills what remains. Dragging goes through
 * `preview`, which touches only the elements' styles, and ends in `commit`, which puts the new
 * shares in state and in storage.
 */
import { Fragment, type ReactNode, useRef, useState } from "react";
import { useElementSize } from "../../client/use-element-size.ts";
import { equalFractions } from "../../code-panes/dock/fractions.ts";
import { Splitter } from "../../kit/splitter.tsx";
import { SplitCell, type SplitCellProps } from "./split-cell.tsx";
import { dividerLimits, resizeSharePair } from "./split-geometry.ts";
import { loadSplitShares, saveSplitShares } from "./split-shares.ts";

const SPLIT_DIVIDER_PX = 8;

export interface SplitCellRowProps {
  cells: readonly string[];
  active: string;
  render: (cell: string) => ReactNode;
  onActivate: (cell: string) => void;
  onClose: (cell: string) => void;
  onOpenSession: (cell: string, sessionId: string) => void;
}

/** Sessions side by side, with dividers whose places are kept for each number of them. */
export function SplitCellRow(props: SplitCellRowProps) {
  const { cells, active } = props;
  const count = cells.length;
  // Shares are fractions of the row that add up to 1.
  const [kept, setShares] = useState(() => loadSplitShares(count));
  // Opening or closing a cell changes the count before the state follows. Going from two cells to
  // three, the two kept shares are passed over and the stored ones for three are used until the
  // next commit.
  const shares = kept.length === count ? kept : loadSplitShares(count);
  const { ref, width = 0 } = useElementSize();
  const row = useRef<HTMLDivElement | null>(null);

  // Takes each cell's part of the dividers off its percentage, so that cells and dividers together
  // fill the row. With three cells and a share of 0.25 this gives 25% less 4px, as 0.25 × 2 × 8 =
  // 4.
  const widthOf = (share: number) =>
    `calc(${share * 100}% - ${(share * (count - 1) * SPLIT_DIVIDER_PX).toFixed(2)}px)`;
  const commit = (next: number[]) => {
    setShares(next);
    saveSplitShares(next);
  };
  const preview = (index: number, value: number) => {
    const next = resizeSharePair(shares, index, value);
    // The elements come in document order, which is the order of `cells`, so an index fits both.
    const drawn = row.current?.querySelectorAll<HTMLElement>("[data-split-cell]") ?? [];
    for (const at of [index, index + 1]) {
      const element = drawn[at];
      // The last cell must stay without a width, or it would no longer take up the rest.
      if (element && at < count - 1) element.style.width = widthOf(next[at] ?? 0);
    }
  };

  return (
    <div
      ref={(element) => {
        // One element serves two refs. The result is returned because React treats a function
        // returned from a ref as its cleanup.
        row.current = element;
        return ref(element);
      }}
      className="flex min-h-0 min-w-0 flex-1"
    >
      {cells.map((cell, index) => {
        const share = shares[index] ?? 0;
        // The splitter works within its two cells, not the row: shares of 0.25 and 0.25 make a
        // pair of 0.5 and a value of 0.5.
        const pair = share + (shares[index + 1] ?? 0);
        const isLast = index === count - 1;
        const cellProps: SplitCellProps = {
          id: cell,
          width: isLast ? undefined : widthOf(share),
          active: cell === active,
          first: index === 0,
          last: isLast,
          onActivate: () => props.onActivate(cell),
          close: () => props.onClose(cell),
          openSession: (id) => props.onOpenSession(cell, id),
        };
        return (
          <Fragment key={cell}>
            <SplitCell {...cellProps}>{props.render(cell)}</SplitCell>
            {!isLast && (
              <Splitter
                orientation="vertical"
                label={
                  count === 2
                    ? "Resize the sessions"
                    : `Resize sessions ${index + 1} and ${index + 2}`
                }
                controls={`split-cell-${cell}`}
                value={share / pair}
                {...dividerLimits(width, pair)}
                measure={() => (row.current?.clientWidth ?? 0) * pair}
                onPreview={(value) => preview(index, value)}
                onCommit={(value) => commit(resizeSharePair(shares, index, value))}
                onReset={() => commit(equalFractions(count))}
              />
            )}
          </Fragment>
        );
      })}
    </div>
  );
}
