import type { Part, ThinkingPart } from "@velmora/protocol/messages";
import { dataUrl } from "../images/data-url.ts";
import { rec, str } from "../loose-values.ts";
import { systemText } from "../message-content.ts";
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

interface TextItem {
  readonly type: "text";
  readonly text: string;
}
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

interface ToolCallItem {
  readonly id: string;
  readonly type: "function";
  readonly function: { readonly name: string; readonly arguments: string };
}

export type MistralMessage =
  | { readonly role: "system"; readonly content: string }
  | { readonly role: "user"; readonly content: string | readonly (TextItem | FileItem)[] }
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

export async function toMistralMessages(
  request: Pick<ChatRequest, "system" | "messages">,
  options: MistralMessageOptions,
): Promise<MistralMessage[]> {
  const output: MistralMessage[] = [];
  const calledNames = new Map<string, string>();
  // A tool's message takes text alone, and nothing may stand between the results of one reply.
  let toolImages: FileItem[] = [];
  const flushToolImages = () => {
    if (toolImages.length === 0) return;
    const note: TextItem = { type: "text", text: "Images returned by the tool calls above:" };
    output.push({ role: "user", content: [note, ...toolImages] });
    toolImages = [];
  };

  const system = systemText(request.system);
  if (system) output.push({ role: "system", content: system });
  for (const { role, parts } of request.messages) {
    const results = parts.filter((part) => part.type === "tool_result");
    if (results.length === 0) flushToolImages();
    if (role === "assistant") {
      for (const part of parts) {
        if (part.type === "tool_call") calledNames.set(part.id, portableToolName(part.name));
      }
      output.push(...assistantMessages(parts, options));
      continue;
    }
    for (const { callId, content, isError } of results) {
      const { text, files } = await readParts(content, { ...options, pdf: false });
      toolImages.push(...files);
      const name = calledNames.get(callId);
      output.push({
        role: "tool",
        tool_call_id: historyCallId(callId),
        ...(name !== undefined && { name }),
        content: isError ? `Error: ${text}` : text,
      });
    }
    const others = parts.filter((part) => part.type !== "tool_result");
    if (others.length === 0) continue;
    flushToolImages();
    const { text, files } = await readParts(others, options);
    const texts: TextItem[] = text ? [{ type: "text", text }] : [];
    output.push({ role: "user", content: files.length > 0 ? [...texts, ...files] : text });
  }
  flushToolImages();
  return output;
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
  return { text: texts.filter((text) => text !== "").join("\n\n"), files };
}

/** None for a reply of which nothing would be left: the service refuses it. */
function assistantMessages(
  parts: readonly Part[],
  { thinking, providerType }: MistralMessageOptions,
): MistralMessage[] {
  const text = textOf(parts);
  const calls = parts
    .filter((part) => part.type === "tool_call")
    .map(
      ({ id, name, input }): ToolCallItem => ({
        id: historyCallId(id),
        type: "function",
        function: { name: portableToolName(name), arguments: JSON.stringify(rec(input)) },
      }),
    );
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
  const signature = str(rec(replay).signature);
  return {
    type: "thinking",
    thinking: [{ type: "text", text }],
    ...(signature !== undefined && { signature }),
  };
}
