import { DAY_MS } from "../durations.ts";

/**
 * A person's own calendar days. Their clock is told by its offset, the minutes to add to local time
 * to get UTC, as browsers report it.
 */
export const offsetMs = (timezoneOffset: number): number => timezoneOffset * 60_000;

/** When the first of the local days starts that end today. */
export function since(now: number, days: number, timezoneOffset: number): number {
  const offset = offsetMs(timezoneOffset);
  const today = Math.floor((now - offset) / DAY_MS) * DAY_MS + offset;
  return today - (days - 1) * DAY_MS;
}

/** SQL for the local date of a time, given where the offset in milliseconds is bound. */
export const localDay = (time: string, offset: string): string =>
  `date(CAST((${time} - ${offset}) / 1000 AS INTEGER), 'unixepoch')`;
