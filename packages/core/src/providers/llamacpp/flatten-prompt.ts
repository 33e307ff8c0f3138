/*
 * Joins the system texts, the tool definitions and the messages, in this order, into one text.
 * Each message part turns into its text or into JSON, and tool results do so recursively.
 */
import type { Part } from "@velmora/protocol/messages";
import type { ChatRequest } from "../model-adapter.ts";

/** A request as one text of about the length that the server's chat template gives it. */
export function flattenPrompt({
  system,
  tools,
  messages,
}: Pick<ChatRequest, "system" | "tools" | "messages">): string {
  const described = tools?.map(({ name, description, inputSchema }) => ({
    name,
    description,
    inputSchema,
  }));
  // Empty sections are dropped before the join, so they leave no extra blank lines.
  return [
    ...system.map(({ text }) => text),
    described?.length ? JSON.stringify(described) : "",
    ...messages.map(({ role, parts }) => `${role}: ${parts.map(partText).join("\n")}`),
  ]
    .filter((section) => section !== "")
    .join("\n\n");
}

function partText(part: Part): string {
  switch (part.type) {
    case "text":
    case "context":
    case "thinking":
      return part.text;
    case "tool_call":
      return JSON.stringify({ name: part.name, arguments: part.input });
    case "tool_result":
      return part.content.map(partText).join("\n");
    // Images and documents add nothing to the text, so a count made from it leaves them out.
    case "image":
    case "document":
      return "";
  }
}
