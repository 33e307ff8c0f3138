export const SPLITTER_STEP = 0.02;
export const SPLITTER_BIG_STEP = 0.1;

export interface SplitterRange {
  value: number;
  min: number;
  max: number;
  orientation: "vertical" | "horizontal";
}

/** A limit that leaves no room pins the splitter to its lower end. */
export const clampSplitter = (value: number, min: number, max: number) =>
  Math.min(Math.max(min, max), Math.max(min, value));

const directions: Record<SplitterRange["orientation"], Record<string, -1 | 1 | undefined>> = {
  vertical: { ArrowLeft: -1, ArrowRight: 1 },
  horizontal: { ArrowUp: -1, ArrowDown: 1 },
};

/** Where a key moves the splitter, or null for a key that it doesn't know. */
export function splitterKeyValue(key: string, shift: boolean, range: SplitterRange): number | null {
  const { value, min, max, orientation } = range;
  if (key === "Home") return min;
  if (key === "End") return clampSplitter(max, min, max);
  const direction = directions[orientation][key];
  if (!direction) return null;
  return clampSplitter(value + direction * (shift ? SPLITTER_BIG_STEP : SPLITTER_STEP), min, max);
}
