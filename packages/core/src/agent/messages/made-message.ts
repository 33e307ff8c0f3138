import type { Message, Part } from "@velmora/protocol/messages";

/** For tests: a message of which only what matters is given. A text stands for one text part. */
export const madeMessage = (
  role: Message["role"],
  parts: readonly Part[] | string,
  more: Partial<Message> = {},
): Message => ({
  id: "message",
  sessionId: "session",
  parentId: null,
  role,
  parts: typeof parts === "string" ? [{ type: "text", text: parts }] : [...parts],
  model: null,
  usage: null,
  stopReason: null,
  error: null,
  kind: "normal",
  summarizesThroughId: null,
  createdAt: 1,
  ...more,
});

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
