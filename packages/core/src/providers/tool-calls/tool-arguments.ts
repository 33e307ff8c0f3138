import { randomUUID } from "node:crypto";
import { jsonrepair } from "jsonrepair";
import { messageOf } from "../../message-of.ts";

export function newCallId(): string {
  return `call_${randomUUID().replaceAll("-", "").slice(0, 24)}`;
}

export type LooseJson =
  { readonly ok: true; readonly value: unknown } | { readonly ok: false; readonly error: string };

/** Also reads JSON as models write it: with missing quotes, commas and closing brackets. */
export function parseJsonLoose(text: string): LooseJson {
  try {
    return { ok: true, value: JSON.parse(text) };
  } catch {
    return parseRepaired(text);
  }
}

/** The input of a tool call from its argument text: any JSON value, `{}` where nothing can be read. */
export function parseToolInput(text: string): unknown {
  if (!text.trim()) return {};
  const parsed = parseJsonLoose(text);
  return parsed.ok ? parsed.value : {};
}

function parseRepaired(text: string): LooseJson {
  try {
    return { ok: true, value: JSON.parse(jsonrepair(text)) };
  } catch (error) {
    return { ok: false, error: messageOf(error) };
  }
}
