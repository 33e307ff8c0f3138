import type { Message } from "@velmora/protocol/messages";
import { newId } from "../store/new-id.ts";

type Given = Pick<Message, "role" | "parts"> &
  Partial<Omit<Message, "sessionId" | "parentId" | "createdAt">>;

/** A message that no model wrote, unless `given` says so; its place in the conversation is open. */
export function newMessage(
  sessionId: string,
  given: Given,
): Omit<Message, "parentId" | "createdAt"> {
  return {
    id: newId(),
    sessionId,
    model: null,
    usage: null,
    stopReason: null,
    error: null,
    kind: "normal",
    summarizesThroughId: null,
    ...given,
  };
}

/** A question to a model outside of any conversation. */
export const loneQuestion = (text: string): Message => ({
  ...newMessage("", { role: "user", parts: [{ type: "text", text }] }),
  parentId: null,
  createdAt: 0,
});
