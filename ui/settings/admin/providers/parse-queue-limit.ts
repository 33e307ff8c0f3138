/** A whole number from 1 to `max`; blank leaves it to the server. */
export function parseQueueLimit(text: string, max: number): number | "automatic" | "invalid" {
  if (!text.trim()) return "automatic";
  const limit = Number(text);
  return Number.isInteger(limit) && limit >= 1 && limit <= max ? limit : "invalid";
}
