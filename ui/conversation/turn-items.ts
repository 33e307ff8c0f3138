/*
 * Flattens a turn's messages into the ordered items that the transcript draws. Thinking, ordinary
 * tool calls and agent notices gather in a buffer of steps; text, a special tool, an error or a
 * refusal closes that buffer and then follows as its own item.
 */
import type { Message, Part, ToolCallPart } from "@velmora/protocol/messages";
import { agentNoticePart } from "./group-transcript.ts";
import { type PartRef, specialToolItems, type TurnItem } from "./transcript-types.ts";

/** What a turn shows, in order: steps that follow each other are one item. */
export function turnItems(messages: readonly Message[]): TurnItem[] {
  const items: TurnItem[] = [];
  let steps: PartRef[] = [];

  const endSteps = () => {
    // The group takes the key of its first step, which stays the same as more steps join.
    const [first] = steps;
    // Thinking alone is worth reading; between tool calls it is one more step.
    if (first && steps.some(({ part }) => part.type !== "thinking"))
      items.push({ kind: "activity", key: first.key, steps });
    else items.push(...steps.map((ref) => ({ kind: "thinking", ref }) as const));
    // This has to be a new array, since the item just pushed still holds the old one.
    steps = [];
  };
  const add = (item: TurnItem) => {
    endSteps();
    items.push(item);
  };

  for (const message of messages) {
    // Looked for ahead of the role check, because a notice may come in a user message, which is
    // skipped below.
    const notice = agentNoticePart(message);
    if (notice) steps.push(partRef(message, message.parts.indexOf(notice), notice));
    if (message.role !== "assistant") continue;
    for (const [index, part] of message.parts.entries()) {
      const ref = partRef(message, index, part);
      // The very last part may still grow, so it is kept even when it is short.
      const isLast = message === messages.at(-1) && index === message.parts.length - 1;
      if (part.type === "thinking" && (isLast || thinkingWorthShowing(part.text))) steps.push(ref);
      else if (part.type === "text" && part.text.trim()) add({ kind: "text", ref });
      else if (part.type === "tool_call") {
        const kind = specialToolItem(part);
        if (kind) add({ kind, ref: partRef(message, index, part) });
        else steps.push(ref);
      }
    }
    if (message.error) add({ kind: "error", message });
    else if (message.stopReason === "refusal") add({ kind: "refusal", message });
  }
  endSteps();
  return items;
}

/** Models often think a word or two that say nothing to people. */
export function thinkingWorthShowing(text: string): boolean {
  // Markdown signs become spaces so that a lone "#" or "-" heading mark isn't taken for a word.
  const plain = text.replace(/[*_#`>]/g, " ").trim();
  const lines = plain.split("\n").filter((line) => line.trim());
  return lines.length > 1 || plain.split(/\s+/).length > 8;
}

function specialToolItem({ name }: ToolCallPart) {
  return Object.hasOwn(specialToolItems, name)
    ? specialToolItems[name as keyof typeof specialToolItems]
    : null;
}

const partRef = <P extends Part>(message: Message, index: number, part: P): PartRef<P> => ({
  key: `${message.id}:${index}`,
  message,
  index,
  part,
});
