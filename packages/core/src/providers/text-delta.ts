import type { StreamEvent } from "./model-adapter.ts";

/** A piece of a reply's text as its event; nothing where the service sent none. */
export function textDelta(type: "text" | "thinking", text: unknown): StreamEvent[] {
  return typeof text === "string" && text ? [{ type, delta: text }] : [];
}
