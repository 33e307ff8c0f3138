/*
 * Turns the texts of the filter fields into the `AuditFilter` that is sent to the server. A field
 * that restricts nothing, be it the `all` kind, a blank name or an incomplete date, leaves its key
 * out, so `NO_FILTERS` gives an empty object.
 */
import { AUDIT_CATEGORIES, AUDIT_CATEGORY_LABELS, type AuditFilter } from "@velmora/protocol/audit";

export const ALL_ACTIVITY = "all";

export const ACTIVITY_KIND_OPTIONS = [
  { value: ALL_ACTIVITY, label: "All activity" },
  ...AUDIT_CATEGORIES.map((category) => ({
    value: category,
    label: AUDIT_CATEGORY_LABELS[category] ?? category,
  })),
];

/** What the fields hold. Dates are `YYYY-MM-DD` or empty. */
export interface ActivityFields {
  readonly kind: string;
  readonly person: string;
  readonly from: string;
  readonly to: string;
}

export const NO_FILTERS: ActivityFields = { kind: ALL_ACTIVITY, person: "", from: "", to: "" };

export function auditFilterOf({ kind, person, from, to }: ActivityFields): AuditFilter {
  const [user, start, end] = [person.trim(), parseDay(from), parseDay(to, true)];
  // The times are compared with undefined because 0 is a valid time, which a plain truth test
  // would drop.
  return {
    ...(kind !== ALL_ACTIVITY && { kind }),
    ...(user && { user }),
    ...(start !== undefined && { from: start }),
    ...(end !== undefined && { to: end }),
  };
}

/** When a day starts or ends here; undefined for a text that names no day, such as 30 February. */
function parseDay(text: string, atItsEnd = false): number | undefined {
  const [, ...parts] = /^(\d{4})-(\d{2})-(\d{2})$/.exec(text) ?? [];
  // Without a match `parts` is empty and the zeros are mere placeholders; the length check below
  // then returns undefined.
  const [year = 0, month = 0, day = 0] = parts.map(Number);
  const date = new Date(year, month - 1, day);
  // `Date` rolls over instead of failing: 2026-02-30 becomes 2 March, whose month isn't the one
  // typed, so the text is refused.
  const isReal =
    date.getFullYear() === year && date.getMonth() === month - 1 && date.getDate() === day;
  if (parts.length === 0 || !isReal) return undefined;
  // `setHours` returns the new timestamp, here the last millisecond of the day in local time.
  return atItsEnd ? date.setHours(23, 59, 59, 999) : date.getTime();
}
