/**
 * Conversations move between services, and each makes the ids and names of calls by its own rules.
 * A strict service refuses what others made, and with it the whole conversation.
 */
import { createHash } from "node:crypto";

/** Always the same for one id, so that a call and its result stay together. */
export function portableCallId(id: string): string {
  if (/^[\w-]{1,64}$/.test(id)) return id;
  return `call_${createHash("sha256").update(id).digest("hex").slice(0, 24)}`;
}

export function portableToolName(name: string): string {
  return name.replace(/[^\w-]/g, "_").slice(0, 64) || "unknown";
}
