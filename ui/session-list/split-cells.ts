/** The sessions that stand side by side in one window, as its address keeps them. */

/** A cell with the screen on which a session begins. */
export const NEW_CELL = "new";

/**
 * Applied when an address is read or written, and by addCellNextTo before it inserts.
 */
const MOST_CELLS = 4;

export interface SplitLayout {
  readonly cells: readonly string[];
  /** The cell that the next session goes into. */
  readonly active: string;
}

/**
 * Cuts last, so that repeats and empty parts use up no place: a, b, "", a, c, d, e becomes a, b,
 * c, d.
 */
export const splitCellIds = (ids: readonly string[]): string[] =>
  [...new Set(ids)].filter(Boolean).slice(0, MOST_CELLS);

export const parseSplitCells = (sessionId: string, split?: string): string[] =>
  splitCellIds([sessionId, ...(split?.split(",") ?? [])]);

/**
 * With no cells left, the address falls back to NEW_CELL. `split` is left out altogether for a
 * single cell.
 */
export function splitRouteOf(cells: readonly string[]): { sessionId: string; split?: string } {
  const [sessionId = NEW_CELL, ...others] = splitCellIds(cells);
  return { sessionId, ...(others.length > 0 && { split: others.join(",") }) };
}

export function pickActiveCell(cells: readonly string[], remembered: string | null): string {
  return remembered && cells.includes(remembered) ? remembered : (cells[0] ?? NEW_CELL);
}

export function replaceActiveCell(
  cells: readonly string[],
  active: string,
  id: string,
): SplitLayout {
  // A session already shown is only activated, which keeps the cells free of duplicates.
  if (cells.includes(id)) return { cells, active: id };
  return { cells: cells.map((cell) => (cell === active ? id : cell)), active: id };
}

export function addCellNextTo(cells: readonly string[], active: string, id: string): SplitLayout {
  if (cells.includes(id) || cells.length >= MOST_CELLS) return replaceActiveCell(cells, active, id);
  // An `active` that isn't among the cells gives -1, raised to 0, so the new cell goes in second.
  return { cells: cells.toSpliced(Math.max(0, cells.indexOf(active)) + 1, 0, id), active: id };
}

export function closeCell(cells: readonly string[], active: string, id: string): SplitLayout {
  const place = cells.indexOf(id);
  if (place < 0 || cells.length === 1) return { cells, active };
  const left = cells.toSpliced(place, 1);
  // Closing the active cell activates its left neighbour, or the new first cell when the first was
  // closed.
  return { cells: left, active: active === id ? (left[Math.max(0, place - 1)] ?? id) : active };
}
