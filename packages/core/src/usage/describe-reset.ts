/*
 * Words the moment at which a limit frees up, in UTC with a rounded wait, and adds the date from a
 * day ahead on.
 */
import { DAY_MS } from "../durations.ts";

/** When a limit lets requests through again: "at 14:05 UTC (in 35 minutes)". */
export function describeReset(at: number | null, now: number): string {
  if (at === null) return "when your running requests finish";
  const time = new Date(at);
  const clock = `at ${time.toISOString().slice(11, 16)} UTC (${waitOf(at - now)})`;
  if (at - now < DAY_MS) return clock;
  const date = time.toLocaleDateString("en-US", {
    month: "short",
    day: "numeric",
    timeZone: "UTC",
  });
  return `on ${date} ${clock}`;
}

function waitOf(ms: number): string {
  // Past moments still give "in 1 minute". 89 minutes stay minutes, 90 become "about 2 hours", and
  // 36 hours "about 2 days".
  const minutes = Math.max(1, Math.round(ms / 60_000));
  if (minutes < 90) return `in ${minutes} minute${minutes === 1 ? "" : "s"}`;
  if (minutes < 36 * 60) return `in about ${Math.round(minutes / 60)} hours`;
  return `in about ${Math.round(minutes / (24 * 60))} days`;
}
