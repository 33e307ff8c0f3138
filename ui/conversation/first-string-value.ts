/** The first text among an object's values: what a tool call is most likely about. */
export function firstStringValue(value: unknown): string {
  if (typeof value !== "object" || value === null) return "";
  return Object.values(value).find((entry) => typeof entry === "string") ?? "";
}
