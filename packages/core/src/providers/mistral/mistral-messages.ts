/*
 * Converts the conversation into the messages that Mistral's chat API takes. The shared
 * toChatMessages walks the history and calls back here for replies, tool results and the parts of
 * other messages. Replies record the names of their tool calls so that later results can carry
 * them, and the options decide which thinking, PDFs and images are sent as they are and which are
 * replaced or dropped.
 */
import type { Part, ThinkingPart } from "@velmora/protocol/messages";
import { rec, str } from "../../loose-values.ts";
import {
  type CommonMessage,
  type TextItem,
  type ToolCallItem,
  toChatMessages,
  toolCallItems,
} from "../chat-messages.ts";
import { dataUrl } from "../images/data-url.ts";
import type { AdapterDeps, ChatRequest } from "../model-adapter.ts";
import { documentAsText, textOf } from "../prompt-text.ts";
import { historyCallId } from "../tool-calls/history-call-id.ts";
import { portableToolName } from "../tool-calls/portable-call.ts";

const UNREADABLE_IMAGE_NOTE = "[An image that the model server could not read.]";

/** What the conversation may hold for one model. */
export interface MistralMessageOptions {
  readonly providerType: string;
  readonly readBlob: AdapterDeps["readBlob"];
  readonly pdf: boolean;
  /** Whether the model reasons and so wants its thinking back. */
  readonly thinking: boolean;
  /** Images that the service couldn't read before. */
  readonly unreadable: ReadonlySet<string>;
}

/**
 * Thinking goes back inside the assistant's content, as a list holding a single text item, with
 * the signature if one was kept.
 */
interface ThinkingItem {
  readonly type: "thinking";
  readonly thinking: readonly [TextItem];
  readonly signature?: string;
}
type FileItem =
  | { readonly type: "image_url"; readonly image_url: string }
  | {
      readonly type: "document_url";
      readonly document_url: string;
      readonly document_name: string;
    };

type OwnMessage =
  | {
      readonly role: "tool";
      readonly tool_call_id: string;
      readonly name?: string;
      readonly content: string;
    }
  | {
      readonly role: "assistant";
      readonly content: string | readonly (TextItem | ThinkingItem)[];
      readonly tool_calls?: readonly ToolCallItem[];
    };

export type MistralMessage = OwnMessage | CommonMessage<FileItem>;

export function toMistralMessages(
  request: Pick<ChatRequest, "system" | "messages">,
  options: MistralMessageOptions,
): Promise<MistralMessage[]> {
  // From the id of a call to its portable name. It is filled by reply and read by toolResult, so a
  // call has to be visited before its result; otherwise the result goes out without a name.
  const calledNames = new Map<string, string>();
  return toChatMessages<OwnMessage, FileItem>(request, {
    reply: (parts) => {
      for (const part of parts) {
        if (part.type === "tool_call") calledNames.set(part.id, portableToolName(part.name));
      }
      return replyMessages(parts, options);
    },
    toolResult: (callId, content) => {
      const name = calledNames.get(callId);
      // The same function rewrites the ids of the calls in replyMessages. Both sides have to use
      // it, or a result would no longer match its call.
      const id = historyCallId(callId);
      return { role: "tool", tool_call_id: id, ...(name !== undefined && { name }), content };
    },
    // Only a person's PDFs go as files, and only if the model takes them. From any other source
    // they become text, even for a model with PDF support.
    read: (parts, from) => readParts(parts, { ...options, pdf: options.pdf && from === "person" }),
  });
}

async function readParts(
  parts: readonly Part[],
  { readBlob, pdf, unreadable }: MistralMessageOptions,
): Promise<{ text: string; files: FileItem[] }> {
  const texts: string[] = [];
  const files: FileItem[] = [];
  for (const part of parts) {
    if (part.type === "text" || part.type === "context") texts.push(part.text);
    else if (part.type === "image") {
      // The note takes the image's place, so the model still learns that there was one. The blob
      // is not read in this case.
      if (unreadable.has(part.blob)) texts.push(UNREADABLE_IMAGE_NOTE);
      else {
        const image_url = dataUrl(part.mime, await readBlob(part.blob));
        files.push({ type: "image_url", image_url });
      }
    } else if (part.type === "document") {
      const bytes = await readBlob(part.blob);
      if (pdf && part.mime === "application/pdf") {
        const document_url = dataUrl(part.mime, bytes);
        files.push({ type: "document_url", document_url, document_name: part.name });
      } else texts.push(documentAsText(part, bytes));
    }
  }
  // Texts and files are gathered apart, so their order relative to each other is lost. Empty texts
  // are removed first, or they would leave stray blank lines: "a", "" and "b" give "a\n\nb".
  return { text: texts.filter((text) => text !== "").join("\n\n"), files };
}

/** None for a reply of which nothing would be left: the service refuses it. */
function replyMessages(
  parts: readonly Part[],
  { thinking, providerType }: MistralMessageOptions,
): OwnMessage[] {
  const text = textOf(parts);
  const calls = toolCallItems(parts, historyCallId);
  // Thinking is sent back only to the provider type that produced it, and only if it has text and
  // is not redacted.
  const thoughts = parts
    .filter((part) => part.type === "thinking")
    .filter((part) => thinking && part.provider === providerType && part.text && !part.redacted)
    .map(thinkingChunk);
  if (!text && calls.length === 0 && thoughts.length === 0) return [];
  const texts: TextItem[] = text ? [{ type: "text", text }] : [];
  return [
    {
      role: "assistant",
      content: thoughts.length > 0 ? [...thoughts, ...texts] : text,
      ...(calls.length > 0 && { tool_calls: calls }),
    },
  ];
}

function thinkingChunk({ text, replay }: ThinkingPart): ThinkingItem {
  // Reads the signature that MistralReply gave out as data of a thinking_replay event; a replay of
  // any other shape yields none.
  const signature = str(rec(replay).signature);
  return {
    type: "thinking",
    thinking: [{ type: "text", text }],
    ...(signature !== undefined && { signature }),
  };
}
