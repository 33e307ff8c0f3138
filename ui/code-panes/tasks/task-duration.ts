/*
 * Turns task times into the short texts of a task row: how long something has run, and how a loop
 * is scheduled.
 */
import type { LoopSchedule } from "@velmora/protocol/domain";
import { formatInterval } from "@velmora/protocol/loops";
import { pluralCount } from "../../client/plural-count.ts";

/** "1h 0m 5s": to the second, unlike the durations that are read at a glance. */
export function formatTaskDuration(milliseconds: number): string {
  // Whole seconds, never below zero: 3,605,000 ms gives 3605 s, 60 min and 1 h, so "1h 0m 5s".
  const seconds = Math.max(0, Math.floor(milliseconds / 1000));
  const minutes = Math.floor(seconds / 60);
  const hours = Math.floor(minutes / 60);
  if (hours > 0) return `${hours}h ${minutes % 60}m ${seconds % 60}s`;
  return minutes > 0 ? `${minutes}m ${seconds % 60}s` : `${seconds}s`;
}

export function loopScheduleText(loop: LoopSchedule, running: boolean, now: number): string {
  const { intervalMs, runs, nextAt, waiting } = loop;
  const parts = [`Every ${formatInterval(intervalMs)}`, pluralCount(runs, "run")];
  // Waiting for idle wins over a set time. The countdown rounds up, so 1200 ms left reads "2s",
  // and a time already past reads "0s".
  if (running && waiting) parts.push("next once the session is idle");
  else if (running && nextAt !== null)
    parts.push(`next in ${formatTaskDuration(Math.ceil((nextAt - now) / 1000) * 1000)}`);
  return parts.join(" · ");
}
