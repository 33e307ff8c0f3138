export interface LocalDate {
  /** As `2026-12-21`. */
  readonly iso: string;
  /** As `Monday, 2026-12-21`. */
  readonly long: string;
}

/** The calendar day that a moment, in milliseconds since 1970, has in a time zone. */
export function localDate(instant: number, timeZone: string): LocalDate {
  const format = new Intl.DateTimeFormat("en-US", {
    timeZone,
    weekday: "long",
    year: "numeric",
    month: "2-digit",
    day: "2-digit",
  });
  const parts = new Map(format.formatToParts(instant).map(({ type, value }) => [type, value]));
  const iso = `${parts.get("year")}-${parts.get("month")}-${parts.get("day")}`;
  return { iso, long: `${parts.get("weekday")}, ${iso}` };
}
