import type { Message, ToolResultPart } from "@velmora/protocol/messages";
import { headTail } from "../../cut-text.ts";
import { messageChars, partChars } from "./context-size.ts";

/**
 * Ways to send less of a conversation than is stored. All answer copies; a message that they don't
 * change stays the same object.
 */

export const STUB =
  "[Output left out to fit the context window. Run the tool again if you need it.]";

const cutNote = (chars: number) =>
  `[… ${chars.toLocaleString("en-US")} characters cut here to fit the context window. The full output is kept; to see the cut part, run the tool again on a narrower range (Read with offset and limit, Grep, a more specific command).]`;

/** Cuts long tool results to their head and tail. */
export function capToolResults(messages: readonly Message[], maxChars: number): Message[] {
  const capped = (result: ToolResultPart): ToolResultPart => ({
    ...result,
    content: result.content.map((item) =>
      item.type === "text" ? { ...item, text: headTail(item.text, maxChars, cutNote) } : item,
    ),
  });
  const isLong = ({ content }: ToolResultPart) =>
    content.some((item) => item.type === "text" && item.text.length > maxChars);
  return messages.map((message) =>
    mapResults(message, (result) => (isLong(result) ? capped(result) : result)),
  );
}

/** Replaces the oldest tool results until so many characters are free; the newest step keeps its own. */
export function stubOldResults(messages: readonly Message[], charsToFree: number): Message[] {
  const newest = messages.findLastIndex(({ role }) => role === "tool");
  let left = charsToFree;
  return messages.map((message, index) => {
    if (left <= 0 || index === newest) return message;
    return mapResults(message, (result) => {
      const freed = partChars(result) - STUB.length;
      if (freed <= 0) return result;
      left -= freed;
      return { ...result, content: [{ type: "text", text: STUB }] };
    });
  });
}

function mapResults(message: Message, change: (result: ToolResultPart) => ToolResultPart): Message {
  if (message.role !== "tool") return message;
  const parts = message.parts.map((part) => (part.type === "tool_result" ? change(part) : part));
  return parts.some((part, index) => part !== message.parts[index])
    ? { ...message, parts }
    : message;
}

/**
 * Where the newest messages begin that together stay within the budget; the `keep` newest count
 * among them whatever their length. They never begin with results whose calls would be missing.
 */
export function tailStart(messages: readonly Message[], budgetChars: number, keep = 0): number {
  let start = messages.length;
  let chars = 0;
  for (const [index, message] of [...messages.entries()].reverse()) {
    chars += messageChars(message);
    if (chars > budgetChars && index < messages.length - keep) break;
    if (message.role !== "tool" && message.kind !== "compaction_summary") start = index;
  }
  return start;
}
