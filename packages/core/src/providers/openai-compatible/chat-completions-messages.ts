import type { Part } from "@velmora/protocol/messages";
import {
  type CommonMessage,
  type ToolCallItem,
  toChatMessages,
  toolCallItems,
} from "../chat-messages.ts";
import { dataUrl } from "../images/data-url.ts";
import { readContent } from "../message-content.ts";
import type { AdapterDeps, ChatRequest } from "../model-adapter.ts";
import { textOf } from "../prompt-text.ts";

interface ImageItem {
  readonly type: "image_url";
  readonly image_url: { readonly url: string };
}

type OwnMessage =
  | { readonly role: "tool"; readonly tool_call_id: string; readonly content: string }
  | {
      readonly role: "assistant";
      readonly content: string | null;
      readonly tool_calls?: readonly ToolCallItem[];
      readonly reasoning_details?: readonly unknown[];
    };

export type ChatCompletionsMessage = OwnMessage | CommonMessage<ImageItem>;

/** @param providerType whose reasoning goes back: that of others means nothing to this service */
export function toChatCompletionsMessages(
  request: Pick<ChatRequest, "system" | "messages">,
  providerType: string,
  readBlob: AdapterDeps["readBlob"],
): Promise<ChatCompletionsMessage[]> {
  return toChatMessages<OwnMessage, ImageItem>(request, {
    reply: (parts) => [replyMessage(parts, providerType)],
    toolResult: (callId, content) => ({ role: "tool", tool_call_id: callId, content }),
    read: async (parts) => {
      const { text, images } = await readContent(parts, readBlob);
      const files = images.map(
        ({ mime, bytes }): ImageItem => ({
          type: "image_url",
          image_url: { url: dataUrl(mime, bytes) },
        }),
      );
      return { text, files };
    },
  });
}

function replyMessage(parts: readonly Part[], providerType: string): OwnMessage {
  const text = textOf(parts);
  const calls = toolCallItems(parts);
  const details = parts.flatMap((part): unknown[] =>
    part.type === "thinking" && part.provider === providerType && Array.isArray(part.replay)
      ? part.replay
      : [],
  );
  return {
    role: "assistant",
    content: text || (calls.length > 0 ? null : ""),
    ...(calls.length > 0 && { tool_calls: calls }),
    ...(details.length > 0 && { reasoning_details: details }),
  };
}
