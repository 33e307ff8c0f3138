/** A date of a feed or an API in ISO 8601; numbers are seconds since 1970. */
export function isoDate(value: number | string | undefined): string | undefined {
  const date = new Date(typeof value === "number" ? value * 1000 : (value ?? ""));
  return date.getTime() > 0 ? date.toISOString() : undefined;
}
