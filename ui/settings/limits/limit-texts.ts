/*
 * Turns the status of a limit into what people read: amounts, percentage, tone and a note on when
 * it lifts. `LIMIT_INFO` steers the wording, its unit choosing the number format and its period
 * the note. `LimitMeter` combines several of these functions for one row, while `closestLimit` and
 * `unpricedLimitNote` look at all rows of a status. Nothing is stored here; only `limitNote` reads
 * the clock, and a caller can pass `now` instead.
 */
import {
  LIMIT_INFO,
  type LimitKey,
  type LimitStatusRow,
  type LimitsSettings,
  type LimitsStatus,
} from "@velmora/protocol/limits";
import { formatUsd } from "../../client/format-usd.ts";
import { formatTime } from "../../client/time-format.ts";
import { countOf, formatUsageNumber } from "../usage/usage-format.ts";

const DAY_MS = 86_400_000;

export const shortLimitLabels: Readonly<Record<LimitKey, string>> = {
  tokensPerDay: "Tokens/day",
  tokensPer30Days: "Tokens/30 days",
  costUsdPerDay: "Cost/day",
  costUsdPer30Days: "Cost/30 days",
  requestsPerHour: "Requests/hour",
};

/**
 * `used` stands before "of" and leaves out the word for the unit, since `max` says it once for
 * both, as in "120K of 500K tokens". Dollars carry their sign on both sides.
 */
const amountTexts = {
  usd: { used: formatUsd, max: formatUsd },
  tokens: { used: formatUsageNumber, max: (n: number) => `${formatUsageNumber(n)} tokens` },
  requests: {
    used: (n: number) => n.toLocaleString("en-US"),
    // The noun follows the number, so a maximum of 1 reads "1 request".
    max: (n: number) => countOf(n, "request"),
  },
};

/** "$5.00", "500K tokens", "1 request" */
export const limitAmount = (key: LimitKey, max: number) =>
  amountTexts[LIMIT_INFO[key].unit].max(max);

/** "$1.20 of $5.00", "120K of 500K tokens" */
export const formatLimitUsage = ({ key, used, max }: LimitStatusRow) =>
  `${amountTexts[LIMIT_INFO[key].unit].used(used)} of ${limitAmount(key, max)}`;

/** What holds for somebody who follows the limits for everyone. */
export function inheritedLimitText(key: LimitKey, system: LimitsSettings): string {
  const max = system[key];
  return max === undefined ? "none set" : limitAmount(key, max);
}

/**
 * `reached` has to be asked first, because a row can be near and reached at once and would
 * otherwise show as a mere warning.
 */
export const limitTone = ({ reached, near }: LimitStatusRow) =>
  reached ? "danger" : near ? "warning" : "default";

/** The limit that the person reaches first. */
export function closestLimit({ rows }: LimitsStatus): LimitStatusRow | undefined {
  // Compares shares, not amounts: 80 of 100 (0.8) is closer than 500 of 1000 (0.5). On a tie the
  // earlier row stays, and without rows the result is undefined.
  return rows.reduce<LimitStatusRow | undefined>(
    (closest, row) => (closest && closest.used / closest.max >= row.used / row.max ? closest : row),
    undefined,
  );
}

/**
 * Capped, so 120 of 100 gives 100. Rounding can also give 100 a little early, as 498 of 500 does
 * (99.6), so `reached` is what tells whether the limit holds.
 */
export const usedPercent = ({ used, max }: LimitStatusRow) =>
  Math.min(100, Math.round((used / max) * 100));

/** What a limit's bar doesn't say: when it lifts, or over which time it counts. */
export function limitNote(row: LimitStatusRow, now = Date.now()): string {
  const { resetsAt, reached, near } = row;
  const { period } = LIMIT_INFO[row.key];
  const reset = resetsAt === null ? null : resetText(resetsAt, now);
  // From here the first match wins: reached, then near, then the note for the period. Without a
  // reset time, a reached limit is said to lift when running requests finish.
  if (reached) {
    return `Limit reached. It lifts ${reset ?? "when your running requests finish"}.`;
  }
  if (near) return `${usedPercent(row)}% used.${reset ? ` Resets ${reset}.` : ""}`;
  // The clock time is formatted for the reader, so the note adds which moment in UTC it stands
  // for.
  if (period === "day" && reset) return `Resets ${reset} (00:00 UTC).`;
  if (period === "hour") return "Counts the last 60 minutes.";
  return "Counts today and the 29 days before it.";
}

/** "at 9:30 AM", "on Mar 4 at 9:30 AM" */
function resetText(time: number, now: number): string {
  const clock = `at ${formatTime(time)}`;
  // Within 24 hours the clock time is clear without a date, even past midnight. At exactly 24
  // hours it would equal the present time, so the date is added from there on.
  if (time - now < DAY_MS) return clock;
  const date = new Date(time).toLocaleDateString(undefined, { month: "short", day: "numeric" });
  return `on ${date} ${clock}`;
}

/** Warns those with a cost limit of what it doesn't see. */
export function unpricedLimitNote({ rows, unpriced }: LimitsStatus): string | null {
  // Stays silent unless both hold: some requests had no price, and at least one of the person's
  // limits is in dollars.
  if (unpriced === 0 || !rows.some(({ key }) => LIMIT_INFO[key].unit === "usd")) return null;
  return `${countOf(unpriced, "request")} in the last 30 days had no price (models without one, such as local models). A cost limit doesn't count them; a token limit does.`;
}
