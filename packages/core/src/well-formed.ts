import { isPlainObject } from "./json-path.ts";

/**
 * The same value without halves of characters, which models and programs leave where they cut a
 * text. Strict services refuse them, and with them every later request of the conversation.
 */
export function wellFormed<Value>(value: Value): Value;
export function wellFormed(value: unknown): unknown {
  if (typeof value === "string") return value.isWellFormed() ? value : value.toWellFormed();
  if (Array.isArray(value)) {
    const mended = value.map((member) => wellFormed(member));
    return mended.some((member, place) => member !== value[place]) ? mended : value;
  }
  if (!isPlainObject(value)) return value;
  const members = Object.entries(value);
  const mended = members.map(([name, member]) => [wellFormed(name), wellFormed(member)] as const);
  const isSame = mended.every(
    ([name, member], place) => name === members[place]?.[0] && member === members[place]?.[1],
  );
  return isSame ? value : Object.fromEntries(mended);
}
