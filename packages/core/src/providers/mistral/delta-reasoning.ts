/*
 * Pulls reasoning texts out of loosely typed stream data, whichever field or shape holds them.
 * Fields are tried in order and the first that yields text wins, so reasoning that is repeated in
 * another field isn't doubled.
 */
import { arr, isRecord, rec, str } from "../../loose-values.ts";

type Loose = Readonly<Record<string, unknown>>;

/** The reasoning that stands beside a delta's content; the models behind the service differ in how. */
export function deltaReasoning(delta: Loose): string[] {
  const beside = delta.reasoning_content ?? delta.reasoning;
  if (typeof beside === "string") return beside ? [beside] : [];
  // The type is set to "reasoning" so that an object's own text counts: { text: "b" } gives ["b"].
  const texts = isRecord(beside) ? thinkingTexts({ ...beside, type: "reasoning" }) : [];
  if (texts.length > 0) return texts;
  return arr(delta.reasoning_details).flatMap((detail) => {
    const { text, summary } = rec(detail);
    return str(text) || str(summary) || [];
  });
}

export const isThinkingChunk = ({ type }: Loose): boolean =>
  type === "thinking" || type === "reasoning" || type === "reasoning_text";

export function thinkingTexts(chunk: Loose): string[] {
  const { thinking } = chunk;
  if (typeof thinking === "string" && thinking) return [thinking];
  const listed = arr(thinking).flatMap((entry) => {
    const { text, thinking: thought } = rec(entry);
    return str(entry) || str(text) || str(thought) || [];
  });
  // A chunk of type "thinking" stops here even when its list is empty; only other types fall back
  // to their own text.
  if (listed.length > 0 || chunk.type === "thinking") return listed;
  const own = str(chunk.text) || str(chunk.reasoning);
  return own ? [own] : [];
}
