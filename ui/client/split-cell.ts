import { createContext, useContext } from "react";

/** What a cell of the Code tab's split view offers to everything inside it. */
export interface SplitCell {
  readonly active: boolean;
  readonly first: boolean;
  readonly last: boolean;
  readonly close: () => void;
  /** Shows another session in this cell. */
  readonly openSession: (sessionId: string) => void;
}

/** Null outside a split view. */
export const SplitCellContext = createContext<SplitCell | null>(null);

export const useSplitCell = () => useContext(SplitCellContext);

/** Whether shortcuts of the window are meant for what asks. */
export const useIsActiveCell = () => useContext(SplitCellContext)?.active ?? true;
