import type { Message } from "@velmora/protocol/messages";
import { Effort } from "@velmora/protocol/models";
import { PEER_SELF, type PeerChatRequest } from "@velmora/protocol/rpc/peer-contract";
import type { ChatRequest } from "../../providers/model-adapter.ts";

/** The model that answers here for somebody elsewhere. */
interface AskedModel {
  readonly modelId: string;
  /** The type of its adapter. */
  readonly type: string;
}

/** Somebody else's request as an adapter of ours takes it. */
export function fromPeerRequest(
  { effort, ...request }: PeerChatRequest,
  messages: readonly Message[],
  { modelId, type }: AskedModel,
  signal: AbortSignal,
): ChatRequest {
  const { data: knownEffort } = Effort.safeParse(effort);
  return {
    ...request,
    model: modelId,
    messages: messages.map((message) => withOwnThinking(message, type)),
    ...(knownEffort && { effort: knownEffort }),
    signal,
  };
}

/** The model gets its own earlier thinking back under the name by which its adapter knows it. */
function withOwnThinking(message: Message, provider: string): Message {
  if (message.role !== "assistant") return message;
  const parts = message.parts.map((part) =>
    part.type === "thinking" && part.provider === PEER_SELF ? { ...part, provider } : part,
  );
  return { ...message, parts };
}
