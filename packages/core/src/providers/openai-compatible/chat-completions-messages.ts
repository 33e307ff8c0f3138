import type { Part } from "@velmora/protocol/messages";
import { dataUrl } from "../images/data-url.ts";
import { rec } from "../loose-values.ts";
import { readContent, systemText } from "../message-content.ts";
import type { AdapterDeps, ChatRequest } from "../model-adapter.ts";
import { textOf } from "../prompt-text.ts";
import { portableToolName } from "../tool-calls/portable-call.ts";

interface TextItem {
  readonly type: "text";
  readonly text: string;
}
interface ImageItem {
  readonly type: "image_url";
  readonly image_url: { readonly url: string };
}

interface ToolCallItem {
  readonly id: string;
  readonly type: "function";
  readonly function: { readonly name: string; readonly arguments: string };
}

export type ChatCompletionsMessage =
  | { readonly role: "system"; readonly content: string }
  | { readonly role: "user"; readonly content: string | readonly (TextItem | ImageItem)[] }
  | { readonly role: "tool"; readonly tool_call_id: string; readonly content: string }
  | {
      readonly role: "assistant";
      readonly content: string | null;
      readonly tool_calls?: readonly ToolCallItem[];
      readonly reasoning_details?: readonly unknown[];
    };

/** @param providerType whose reasoning goes back: that of others means nothing to this service */
export async function toChatCompletionsMessages(
  request: Pick<ChatRequest, "system" | "messages">,
  providerType: string,
  readBlob: AdapterDeps["readBlob"],
): Promise<ChatCompletionsMessage[]> {
  const output: ChatCompletionsMessage[] = [];
  // A tool's message takes text alone, and nothing may stand between the results of one reply.
  let toolImages: ImageItem[] = [];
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
      output.push(assistantMessage(parts, providerType));
      continue;
    }
    for (const { callId, content, isError } of results) {
      const { text, images } = await userContent(content, readBlob);
      toolImages.push(...images);
      output.push({
        role: "tool",
        tool_call_id: callId,
        content: isError ? `Error: ${text}` : text,
      });
    }
    const others = parts.filter((part) => part.type !== "tool_result");
    if (others.length === 0) continue;
    flushToolImages();
    const { text, images } = await userContent(others, readBlob);
    const texts: TextItem[] = text ? [{ type: "text", text }] : [];
    output.push({ role: "user", content: images.length > 0 ? [...texts, ...images] : text });
  }
  flushToolImages();
  return output;
}

async function userContent(
  parts: readonly Part[],
  readBlob: AdapterDeps["readBlob"],
): Promise<{ text: string; images: ImageItem[] }> {
  const { text, images } = await readContent(parts, readBlob);
  const items = images.map(
    ({ mime, bytes }): ImageItem => ({
      type: "image_url",
      image_url: { url: dataUrl(mime, bytes) },
    }),
  );
  return { text, images: items };
}

function assistantMessage(parts: readonly Part[], providerType: string): ChatCompletionsMessage {
  const text = textOf(parts);
  const calls = parts
    .filter((part) => part.type === "tool_call")
    .map(
      ({ id, name, input }): ToolCallItem => ({
        id,
        type: "function",
        function: { name: portableToolName(name), arguments: JSON.stringify(rec(input)) },
      }),
    );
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
