/*
 * Turns lengths in seconds into short labels, with minutes only for whole ones from 120 s on.
 */
import type { VideoCapabilities, VideoDurations } from "@velmora/protocol/images";

/** The lengths that a model makes: "5–10 s", "1 s–10 min", "3 min". */
export function durationRangeText(durations: VideoDurations): string {
  // A list may be unsorted, hence the min and max: [10, 5] gives 5 and 10.
  const [low, high] =
    durations.kind === "list"
      ? [Math.min(...durations.seconds), Math.max(...durations.seconds)]
      : [durations.min, durations.max];
  if (low === high) return lengthText(low);
  // Below 120 s both ends are in seconds, so the unit is written once. From there on each end
  // carries its own: 1 and 600 give "1 s–10 min".
  return high >= 120 ? `${lengthText(low)}–${lengthText(high)}` : `${low}–${high} s`;
}

const lengthText = (seconds: number) =>
  seconds >= 120 && seconds % 60 === 0 ? `${seconds / 60} min` : `${seconds} s`;

export const clipLengthText = ({ fixedLength, durations }: VideoCapabilities) =>
  fixedLength ? "Its own length" : durationRangeText(durations);
