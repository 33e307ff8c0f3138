import { messageText, type Part } from "@velmora/protocol/messages";

/** One huge message must not bloat the full-text index. */
const SEARCH_TEXT_MAX_CHARS = 20_000;

/** What a message is found by: its text and the names of the tools that it called. */
export function searchTextOf(parts: readonly Part[]): string {
  const tools = parts.filter((part) => part.type === "tool_call").map((part) => part.name);
  const text = messageText(parts);
  return [text, ...tools].join(" ").slice(0, SEARCH_TEXT_MAX_CHARS);
}
