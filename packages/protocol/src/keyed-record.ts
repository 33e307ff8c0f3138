import { z } from "zod";

/**
 * A map whose keys must have a form. A key that hasn't is reported with its own rule's message,
 * which a plain record hides behind "Invalid key in record".
 */
export function keyedRecord<Key extends z.ZodType<string, string>, Value extends z.ZodType>(
  key: Key,
  value: Value,
) {
  return z.record(key, value, {
    error: (issue) => (issue.code === "invalid_key" ? issue.issues[0]?.message : undefined),
  });
}
