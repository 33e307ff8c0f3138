import type { Message, Part } from "@velmora/protocol/messages";
import { newMessage } from "./new-message.ts";

/** For tests: a message of which only what matters is given. A text stands for a text part. */
export const madeMessage = (
  role: Message["role"],
  parts: string | readonly (string | Part)[],
  more: Partial<Message> = {},
): Message => ({
  ...newMessage("session", { id: "message", role, parts: [parts].flat().map(partOf) }),
  parentId: null,
  createdAt: 1,
  ...more,
});

const partOf = (part: string | Part): Part =>
  typeof part === "string" ? { type: "text", text: part } : part;

export const call = (id: string, name = "Read", input: unknown = {}): Part => ({
  type: "tool_call",
  id,
  name,
  input,
});

export const result = (callId: string, text: string, isError?: true): Part => ({
  type: "tool_result",
  callId,
  content: [{ type: "text", text }],
  ...(isError && { isError }),
});
