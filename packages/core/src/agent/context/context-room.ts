import { DEFAULT_CHARS_PER_TOKEN } from "./calibration.ts";
import type { NamedSizes } from "./learned-windows.ts";

/** The tokens of a context window that stay free for the reply. */
export function outputReserve(contextLength: number, maxOutput: number): number {
  return Math.min(maxOutput, Math.floor(contextLength / 4), 20_000);
}

/** The tokens above which a conversation is compacted. */
export function compactThreshold(
  contextLength: number,
  autoCompactAt: number,
  reserve: number,
): number {
  return Math.floor(Math.min(contextLength * autoCompactAt, contextLength - reserve));
}

/** After a request overflowed the window, the next may fill this share of what it was. */
const OVERFLOW_FACTOR = 0.8;

/** The threshold after a refusal: as before, if only the room for the reply was too much. */
export function thresholdAfterOverflow(
  { window, input }: NamedSizes,
  threshold: number,
  used: number,
  maxOutput: number,
): number {
  const most = window === undefined ? 0 : window - outputReserve(window, maxOutput);
  if (input !== undefined && input <= most) return Math.min(threshold, most);
  return Math.floor(OVERFLOW_FACTOR * Math.min(threshold, used));
}

export interface RoomBudgets {
  /** A tool result that is longer is cut to its head and tail. */
  readonly resultChars: number;
  /** How much of the newest messages a compaction keeps word for word. */
  readonly tailChars: number;
  readonly summaryTokens: number;
}

/** Shares out what the threshold leaves for the messages, in tokens. */
export function roomBudgets(room: number): RoomBudgets {
  const share = (part: number, least: number, most: number) =>
    Math.floor(Math.min(most, Math.max(least, room * part)));
  return {
    resultChars: share(0.3, 500, 25_000) * DEFAULT_CHARS_PER_TOKEN,
    tailChars: share(0.35, 0, 20_000) * DEFAULT_CHARS_PER_TOKEN,
    summaryTokens: share(0.25, 256, 8_000),
  };
}
