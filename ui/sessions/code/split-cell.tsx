import type { ReactNode } from "react";
import { type SplitCell as Cell, SplitCellContext } from "../../client/split-cell.ts";
import { classNames } from "../../kit/class-names.ts";

export interface SplitCellProps extends Cell {
  id: string;
  /** The last one takes what is left. */
  width: string | undefined;
  onActivate: () => void;
}

/** One of the sessions that stand side by side; whatever happens in it makes it the active one. */
export function SplitCell(props: SplitCellProps & { children: ReactNode }) {
  const { id, width, active, first, last, close, openSession, onActivate, children } = props;
  const activate = () => {
    if (!active) onActivate();
  };
  return (
    <SplitCellContext value={{ active, first, last, close, openSession }}>
      <div
        id={`split-cell-${id}`}
        data-split-cell={active ? "active" : "inactive"}
        style={{ width }}
        onPointerDownCapture={activate}
        onFocusCapture={activate}
        className={classNames(
          "relative flex min-h-0 min-w-0 flex-col overflow-hidden",
          last ? "flex-1" : "shrink-0",
        )}
      >
        {children}
        {!active && (
          <div aria-hidden className="pointer-events-none absolute inset-0 z-20 bg-background/60" />
        )}
      </div>
    </SplitCellContext>
  );
}
