import type { Part, ThinkingPart } from "@velmora/protocol/messages";
import { arr, isRecord, rec } from "../../loose-values.ts";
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
import type { ModelWays } from "./model-ways.ts";

/** Only models that take it are sent one; for others its text was read. */
const PDF = "application/pdf";

type FileItem =
  | { readonly type: "image_url"; readonly image_url: { readonly url: string } }
  | {
      readonly type: "file";
      readonly file: { readonly filename: string; readonly file_data: string };
    };

interface SignedCall extends ToolCallItem {
  readonly extra_content?: unknown;
}

interface ReplyItem {
  readonly role: "assistant";
  readonly content: string | null;
  readonly tool_calls?: readonly SignedCall[];
  readonly reasoning_content?: string;
  readonly reasoning_details?: readonly unknown[];
}

type OwnMessage =
  { readonly role: "tool"; readonly tool_call_id: string; readonly content: string } | ReplyItem;

export type ChatCompletionsMessage = OwnMessage | CommonMessage<FileItem>;

/** @param providerType whose reasoning goes back: that of others means nothing to this service */
export function toChatCompletionsMessages(
  request: Pick<ChatRequest, "system" | "messages">,
  providerType: string,
  readBlob: AdapterDeps["readBlob"],
  ways: ModelWays = {},
): Promise<ChatCompletionsMessage[]> {
  return toChatMessages<OwnMessage, FileItem>(request, {
    reply: (parts) => replyMessages(parts, providerType, ways),
    toolResult: (callId, content) => ({ role: "tool", tool_call_id: callId, content }),
    read: async (parts) => {
      const pdfs = parts.filter((part) => part.type === "document" && part.mime === PDF);
      const others = parts.filter((part) => !pdfs.includes(part));
      const { text, images } = await readContent(others, readBlob);
      const pictures = images.map(({ mime, bytes }): FileItem => {
        return { type: "image_url", image_url: { url: dataUrl(mime, bytes) } };
      });
      const documents = pdfs.flatMap((part) => (part.type === "document" ? part : []));
      const files = await Promise.all(
        documents.map(async ({ name: filename, blob }): Promise<FileItem> => {
          const file_data = dataUrl(PDF, await readBlob(blob));
          return { type: "file", file: { filename, file_data } };
        }),
      );
      return { text, files: [...pictures, ...files] };
    },
  });
}

/** None for a reply that was stopped before its first word: strict services refuse an empty one. */
function replyMessages(
  parts: readonly Part[],
  providerType: string,
  ways: ModelWays,
): OwnMessage[] {
  const text = textOf(parts);
  const calls = toolCallItems(parts);
  if (!text.trim() && calls.length === 0) return [];
  const thoughts = parts
    .filter((part) => part.type === "thinking")
    .filter(({ provider }) => provider === providerType);
  const details = ways.withoutExtras
    ? []
    : thoughts.flatMap(({ replay }): unknown[] => (Array.isArray(replay) ? replay : []));
  const reasoning = thoughts.map((thought) => thought.text).join("");
  return [
    {
      role: "assistant",
      content: text || null,
      ...(calls.length > 0 && { tool_calls: signed(calls, thoughts, ways) }),
      ...(ways.returnsReasoning && returned(reasoning, calls.length > 0)),
      ...(details.length > 0 && { reasoning_details: details }),
    },
  ];
}

/** A call that another model made comes without thinking, and must not lack it. */
function returned(reasoning: string, callsTools: boolean): Pick<ReplyItem, "reasoning_content"> {
  const content = reasoning || (callsTools ? " " : "");
  return content ? { reasoning_content: content } : {};
}

/** By this, Google's models take a call that they didn't sign. */
const UNSIGNED = { google: { thought_signature: "skip_thought_signature_validator" } };

/** The calls with what their service said about them, and wants to hear again. */
function signed(
  calls: readonly ToolCallItem[],
  thoughts: readonly ThinkingPart[],
  { withoutExtras, signsCalls }: ModelWays,
): SignedCall[] {
  if (withoutExtras) return [...calls];
  const extras = thoughts.flatMap(({ replay }) => arr(rec(replay).callExtras));
  return calls.map((call, place) => {
    const extra = extras[place] ?? (signsCalls && place === 0 ? UNSIGNED : undefined);
    return isRecord(extra) ? { ...call, extra_content: extra } : call;
  });
}
