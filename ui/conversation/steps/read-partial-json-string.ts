/** A text of an input that a model is still writing, as far as it has come; null before it began. */
export function readPartialJsonString(json: string, key: string): string | null {
  const start = new RegExp(`"${key}"\\s*:\\s*"`).exec(json);
  if (!start) return null;
  const [written = ""] =
    /^[^"\\]*(?:\\.[^"\\]*)*/s.exec(json.slice(start.index + start[0].length)) ?? [];
  // What was cut within an escape, such as `\u00e`, waits for its end.
  const whole = written.replace(/(?<!\\)((?:\\\\)*)\\(?:u[\da-f]{0,3})?$/i, "$1");
  try {
    return JSON.parse(`"${whole}"`);
  } catch {
    return null;
  }
}
