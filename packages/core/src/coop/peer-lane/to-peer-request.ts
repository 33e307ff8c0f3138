import type { Message, Part } from "@velmora/protocol/messages";
import { PEER_SELF, type PeerChatRequest } from "@velmora/protocol/rpc/peer-contract";
import type { ChatRequest } from "../../providers/model-adapter.ts";
import { toolDef } from "../../tools/agent-tool.ts";

/** A request as it travels to the guest whose model answers it. */
export function toPeerRequest(request: ChatRequest, ref: string, ownType: string): PeerChatRequest {
  const { system, messages, tools, toolChoice, maxOutputTokens } = request;
  const { temperature, effort, contextLength } = request;
  return {
    model: ref,
    system: system.map(({ text, cache }) => ({ text, ...(cache && { cache }) })),
    messages: peerMessages(messages, ownType),
    ...(tools && { tools: tools.map(toolDef) }),
    ...(toolChoice && { toolChoice }),
    maxOutputTokens,
    ...(temperature !== undefined && { temperature }),
    ...(effort && { effort }),
    ...(contextLength !== undefined && { contextLength }),
  };
}

/** The guest's model gets its own thinking back to go on from; that of others only as text. */
function peerMessages(messages: readonly Message[], ownType: string): Message[] {
  const sent = (part: Part): Part => {
    if (part.type !== "thinking") return part;
    if (part.provider === ownType) return { ...part, provider: PEER_SELF };
    const { provider: _provider, replay: _replay, ...plain } = part;
    return plain;
  };
  return messages.map((message) =>
    message.role === "assistant" ? { ...message, parts: message.parts.map(sent) } : message,
  );
}
