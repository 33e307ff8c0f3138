/*
 * Turns the daily counts of a stats summary into a calendar of coloured squares, with a row for
 * each weekday. `activityCells` does the arithmetic on dates and levels apart from the drawing, so
 * it can be called with a fixed time.
 */
import type { StatsSummary } from "@velmora/protocol/usage";
import { lastLocalDays } from "../../client/local-days.ts";
import { classNames } from "../../kit/class-names.ts";

/** From nothing to the busiest day. */
const activityLevelClasses = [
  "bg-progress-track",
  "bg-accent/30",
  "bg-accent/55",
  "bg-accent/80",
  "bg-accent",
];

/**
 * The grid's column class and its label name 26 as well and have to change together with this.
 */
const activityWeeks = 26;
const dayFormat = new Intl.DateTimeFormat(undefined, { month: "short", day: "numeric" });

type ActivityDay = StatsSummary["days"][number];

/** The last half year, a column for each week. */
export function ActivityGrid({ days }: { days: readonly ActivityDay[] }) {
  return (
    <fieldset
      aria-label="Activity in the last 26 weeks"
      className="mt-3 grid grid-flow-col grid-cols-26 grid-rows-7 gap-[3px]"
    >
      {activityCells(days).map(({ key, level, label }) => (
        <span
          key={key}
          role="img"
          aria-label={label}
          title={label}
          className={classNames("aspect-square rounded-[2px]", activityLevelClasses[level])}
        />
      ))}
    </fieldset>
  );
}

/** One for each day, from a Sunday up to today. */
export function activityCells(days: readonly ActivityDay[], now = Date.now()) {
  // 25 full weeks and the current one up to today. `getDay` is 0 on a Sunday, so a Wednesday gives
  // 175 + 3 + 1 = 179 cells. Seven rows filled column by column keep their weekdays only because
  // the first cell is a Sunday.
  const shown = lastLocalDays(7 * (activityWeeks - 1) + new Date(now).getDay() + 1, now);
  const byDay = new Map(days.map((day) => [day.day, day]));
  // Only the days shown count, and at least 1 is taken so that nothing is divided by zero. With 8
  // as the most, 2 messages give level 1 and 3 give level 2, as levels are rounded up.
  const most = Math.max(1, ...shown.map((key) => byDay.get(key)?.messages ?? 0));
  return shown.map((key) => {
    const day = byDay.get(key);
    // Noon makes this local time. A date alone is read as UTC and would show as the day before in
    // places west of it.
    const date = dayFormat.format(new Date(`${key}T12:00`));
    return {
      key,
      level: day ? Math.ceil((day.messages / most) * 4) : 0,
      label: day
        ? `${localeCountLabel(day.sessions, "session")}, ${localeCountLabel(day.messages, "message")} on ${date}`
        : `No sessions on ${date}`,
    };
  });
}

const localeCountLabel = (count: number, unit: string) =>
  `${count.toLocaleString()} ${unit}${count === 1 ? "" : "s"}`;
