/*
 * Turns counts and lengths of time into the short texts that the headline, the chart and the
 * tables share.
 */
import { formatCount } from "../../kit/format-count.ts";

const compact = new Intl.NumberFormat("en-US", { notation: "compact", maximumFractionDigits: 1 });

/** "950", "1.5K", "2M". */
export const formatUsageNumber = (count: number) =>
  count < 1000 ? formatCount(count) : compact.format(count);

/** "1 request", "2,400 requests". */
export const countOf = (count: number, noun: string) =>
  `${formatCount(count)} ${noun}${count === 1 ? "" : "s"}`;

/** "45 s", "1 min 30 s", "1 h 2 min": the two largest parts of a length in seconds. */
export function formatDuration(length: number): string {
  // Rounded before the units are chosen, so 59.6 becomes "1 min" and not "60 s".
  const seconds = Math.round(length);
  if (seconds < 60) return `${seconds} s`;
  const minutes = Math.floor(seconds / 60);
  if (minutes < 60) return twoParts(minutes, "min", seconds % 60, "s");
  // The seconds are dropped here: 3725 is 62 minutes, which gives "1 h 2 min". Hours are the
  // largest unit.
  return twoParts(Math.floor(minutes / 60), "h", minutes % 60, "min");
}

const twoParts = (large: number, largeUnit: string, small: number, smallUnit: string) =>
  `${large} ${largeUnit}${small === 0 ? "" : ` ${small} ${smallUnit}`}`;
