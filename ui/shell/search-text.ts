/**
 * The part of an address after its question mark, as plain texts. The router's own reading makes numbers
 * of texts that look like them, and a sign-in code may be 12345678 or 1E234567.
 */
export const parseSearch = (text: string): Record<string, string> =>
  Object.fromEntries(new URLSearchParams(text));

export function stringifySearch(search: Readonly<Record<string, unknown>>): string {
  const given = Object.entries(search).flatMap(([key, value]) =>
    value === undefined || value === null ? [] : [[key, String(value)]],
  );
  return given.length ? `?${new URLSearchParams(given)}` : "";
}
