/*
 * Turns the cells in the address into Code sessions. One cell, or a narrow window, shows just the
 * active session; otherwise SplitCellRow lays them all out and reports back what to activate,
 * close or open.
 */
import { Navigate } from "@tanstack/react-router";
import { useIsNarrow } from "../client/narrow-window.ts";
import { NEW_CELL, replaceActiveCell } from "../session-list/split-cells.ts";
import { SplitView } from "../session-list/split-view.ts";
import { CodeSession } from "./code/code-session.tsx";
import { NewSessionCell } from "./code/new-session-cell.tsx";
import { SplitCellRow } from "./code/split-cell-row.tsx";

/** Up to four Code sessions side by side; where there is no room, the active one. */
export default function CodeSessionRoute() {
  const { cells, active, isSplit, show, close, activate } = SplitView();
  const isNarrow = useIsNarrow();
  // The key makes React mount a fresh CodeSession when the cell changes, so one session's state
  // can't carry over to the next.
  const render = (cell: string) =>
    cell === NEW_CELL ? <NewSessionCell /> : <CodeSession key={cell} sessionId={cell} />;

  if (active === null) return null;
  // Replaces the history entry, so that going back doesn't land here and redirect again.
  if (!isSplit && active === NEW_CELL) return <Navigate to="/code" replace />;
  if (!isSplit || isNarrow) return render(active);
  return (
    <SplitCellRow
      cells={cells}
      active={active}
      render={render}
      onActivate={activate}
      onClose={close}
      onOpenSession={(cell, sessionId) => show(replaceActiveCell(cells, cell, sessionId))}
    />
  );
}
