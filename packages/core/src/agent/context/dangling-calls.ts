import type { Message, ToolResultPart } from "@velmora/protocol/messages";
import { CALL_CANCELLED } from "@velmora/protocol/tool-texts";

/** Gives every tool call a result, in a copy: providers refuse a history that lacks one. */
export function answerDanglingToolCalls(messages: readonly Message[]): Message[] {
  return messages.flatMap((message, index) => {
    const reply = messages[index - 1];
    if (message.role === "tool" && reply?.role === "assistant") {
      const missing = missingResults(reply, message);
      return missing.length > 0 ? { ...message, parts: [...message.parts, ...missing] } : message;
    }
    if (message.role !== "assistant" || messages[index + 1]?.role === "tool") return message;
    const missing = missingResults(message);
    return missing.length > 0 ? [message, cancelledStep(message, missing)] : message;
  });
}

function missingResults(reply: Message, results?: Message): ToolResultPart[] {
  const known = new Set(
    results?.parts.flatMap((part) => (part.type === "tool_result" ? part.callId : [])),
  );
  return reply.parts.flatMap((part) =>
    part.type === "tool_call" && !known.has(part.id)
      ? {
          type: "tool_result",
          callId: part.id,
          isError: true,
          content: [{ type: "text", text: CALL_CANCELLED }],
        }
      : [],
  );
}

const cancelledStep = (reply: Message, parts: ToolResultPart[]): Message => ({
  ...reply,
  id: `${reply.id}:cancelled`,
  parentId: reply.id,
  role: "tool",
  parts,
  model: null,
  usage: null,
  stopReason: null,
  error: null,
});
