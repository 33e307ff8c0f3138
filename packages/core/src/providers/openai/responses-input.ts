import type { DocumentPart, Message, Part, ToolResultPart } from "@velmora/protocol/messages";
import { isRecord, rec, str } from "../../loose-values.ts";
import { dataUrl } from "../images/data-url.ts";
import type { AdapterDeps } from "../model-adapter.ts";
import { documentAsText } from "../prompt-text.ts";
import { portableCallId, portableToolName } from "../tool-calls/portable-call.ts";

type ReadBlob = AdapterDeps["readBlob"];

interface TextEntry {
  readonly type: "input_text";
  readonly text: string;
}
interface ImageEntry {
  readonly type: "input_image";
  readonly image_url: string;
}
interface FileEntry {
  readonly type: "input_file";
  readonly filename: string;
  readonly file_data: string;
}
type ContentEntry = TextEntry | ImageEntry | FileEntry;

export type InputItem =
  | { readonly type: "message"; readonly role: "user"; readonly content: readonly ContentEntry[] }
  | {
      readonly type: "message";
      readonly role: "assistant";
      readonly phase?: string;
      readonly content: readonly [{ readonly type: "output_text"; readonly text: string }];
    }
  | {
      readonly type: "function_call";
      readonly call_id: string;
      readonly name: string;
      readonly arguments: string;
    }
  | {
      readonly type: "function_call_output";
      readonly call_id: string;
      readonly output: string | readonly ContentEntry[];
    }
  | ReasoningItem;

/** As the service sent it. */
interface ReasoningItem {
  readonly type: "reasoning";
  readonly [field: string]: unknown;
}

/** @param providerType whose reasoning goes back: that of others means nothing to this service */
export async function toResponsesInput(
  messages: readonly Message[],
  providerType: string,
  readBlob: ReadBlob,
): Promise<InputItem[]> {
  const items: InputItem[] = [];
  for (const { role, parts } of messages) {
    if (role === "assistant") {
      items.push(...assistantItems(parts, providerType));
      continue;
    }
    for (const part of parts) {
      if (part.type === "tool_result") items.push(await callOutput(part, readBlob));
    }
    const content = await inputContent(parts, readBlob);
    if (content.length > 0) items.push({ type: "message", role: "user", content });
  }
  return items;
}

async function callOutput(
  { callId, content, isError }: ToolResultPart,
  readBlob: ReadBlob,
): Promise<InputItem> {
  const entries = await inputContent(content, readBlob);
  const texts = entries.flatMap((entry) => (entry.type === "input_text" ? entry.text : []));
  const images = entries.filter(({ type }) => type === "input_image");
  const text = `${isError ? "Error: " : ""}${texts.join("\n")}`;
  const told: TextEntry[] = text ? [{ type: "input_text", text }] : [];
  return {
    type: "function_call_output",
    call_id: portableCallId(callId),
    output: images.length > 0 ? [...told, ...images] : text,
  };
}

/** What people and tools say and show; results of calls are no part of it. */
async function inputContent(parts: readonly Part[], readBlob: ReadBlob): Promise<ContentEntry[]> {
  const content: ContentEntry[] = [];
  for (const part of parts) {
    if (part.type === "text" || part.type === "context") {
      if (part.text) content.push({ type: "input_text", text: part.text });
    } else if (part.type === "image") {
      const image_url = dataUrl(part.mime, await readBlob(part.blob));
      content.push({ type: "input_image", image_url });
    } else if (part.type === "document") {
      content.push(documentContent(part, await readBlob(part.blob)));
    }
  }
  return content;
}

function documentContent(document: DocumentPart, bytes: Uint8Array): ContentEntry {
  const { mime, name: filename } = document;
  return mime === "application/pdf"
    ? { type: "input_file", filename, file_data: dataUrl(mime, bytes) }
    : { type: "input_text", text: documentAsText(document, bytes) };
}

/** The service refuses reasoning without what came out of it, so a reply that broke off there loses it. */
function assistantItems(parts: readonly Part[], providerType: string): InputItem[] {
  const items = parts.flatMap((part, place) => assistantItem(part, parts[place - 1], providerType));
  return items.slice(0, items.findLastIndex(({ type }) => type !== "reasoning") + 1);
}

function assistantItem(part: Part, before: Part | undefined, providerType: string): InputItem[] {
  switch (part.type) {
    case "thinking":
      return part.provider === providerType && isReasoning(part.replay) ? [part.replay] : [];
    case "text": {
      if (!part.text) return [];
      const isOwn = before?.type === "thinking" && before.provider === providerType;
      const phase = isOwn ? str(rec(before.replay).phase) : undefined;
      return [
        {
          type: "message",
          role: "assistant",
          ...(phase !== undefined && { phase }),
          content: [{ type: "output_text", text: part.text }],
        },
      ];
    }
    case "tool_call":
      return [
        {
          type: "function_call",
          call_id: portableCallId(part.id),
          name: portableToolName(part.name),
          arguments: JSON.stringify(rec(part.input)),
        },
      ];
    default:
      return [];
  }
}

/** Without its encrypted content the service would look for what it never kept, and refuse all. */
const isReasoning = (replay: unknown): replay is ReasoningItem =>
  isRecord(replay) && replay.type === "reasoning" && Boolean(replay.encrypted_content);
