/*
 * Scrolls to a settings row and flashes it, waiting for it to be rendered if need be.
 */
import { useEffect, useEffectEvent } from "react";
import { flashSettingRow } from "./flash-setting-row.ts";

/**
 * In milliseconds. After that the search ends and done is called all the same.
 */
const patience = 3000;

/** Brings the row that an address names into view, as soon as its page shows it. */
export function useScrollToSettingRow(
  pane: HTMLElement | null,
  rowId: string | undefined,
  done: () => void,
): void {
  // Calls the latest done without making it a dependency, so a new function doesn't restart the
  // search.
  const finish = useEffectEvent(done);

  useEffect(() => {
    if (!pane || !rowId) return;
    const selector = `[data-setting-row="${CSS.escape(rowId)}"]`;
    const reach = (): boolean => {
      const row = pane.querySelector<HTMLElement>(selector);
      if (!row) return false;
      row.scrollIntoView({ block: "center" });
      flashSettingRow(row);
      finish();
      return true;
    };
    if (reach()) return;

    const observer = new MutationObserver(() => reach() && stop());
    const timer = setTimeout(() => {
      stop();
      finish();
    }, patience);
    // Both callbacks above use this, but neither can run before the effect has finished.
    const stop = () => {
      observer.disconnect();
      clearTimeout(timer);
    };
    observer.observe(pane, { childList: true, subtree: true });
    return stop;
  }, [pane, rowId]);
}
