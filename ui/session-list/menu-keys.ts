import type { KeyboardEvent } from "react";

/** The keys of a submenu's entries, in their order; those beyond the ninth have none. */
export const MENU_DIGITS = ["1", "2", "3", "4", "5", "6", "7", "8", "9"] as const;

/** Runs what a single key stands for in a menu that is open. */
export function runMenuKey(
  event: KeyboardEvent,
  entries: Readonly<Record<string, (() => void) | undefined>>,
  close: () => void,
): void {
  if (event.metaKey || event.ctrlKey || event.altKey) return;
  const key = event.key.toLowerCase();
  const run = Object.hasOwn(entries, key) ? entries[key] : undefined;
  if (!run) return;
  // The menu itself would look for an entry that begins with the letter.
  event.preventDefault();
  event.stopPropagation();
  close();
  run();
}
