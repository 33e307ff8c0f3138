/*
 * Collects, for a set of tool calls, the results found in a list of messages and converts them to
 * the shape that the tool bridge takes. One pass gathers both the matching results, keyed by call
 * id, and whatever the user messages say; the latter is then appended to the result that came
 * last. Image blobs are read along the way, so a failing read rejects the whole conversion.
 */
import type { Message, ToolResultPart } from "@velmora/protocol/messages";
import { toBase64 } from "../providers/images/data-url.ts";
import { readContent } from "../providers/message-content.ts";
import type { AdapterDeps } from "../providers/model-adapter.ts";
import type { McpContent, McpToolResult } from "./tool-bridge.ts";

type ReadBlob = AdapterDeps["readBlob"];

/**
 * The results of a reply's calls, by their ids. What people said meanwhile goes along with the last
 * one: the program takes no message while it waits for results.
 */
export async function bridgeResults(
  messages: readonly Message[],
  calls: ReadonlySet<string>,
  readBlob: ReadBlob,
): Promise<Map<string, McpToolResult>> {
  const results = new Map<string, McpToolResult>();
  const said: McpContent[] = [];
  let last: string | undefined;
  for (const { role, parts } of messages) {
    for (const part of parts) {
      // Results of other calls are passed over. If a call has two results, the later one replaces
      // the earlier.
      if (part.type !== "tool_result" || !calls.has(part.callId)) continue;
      results.set(part.callId, await mcpResult(part, readBlob));
      last = part.callId;
    }
    if (role === "user") said.push(...(await mcpContent(parts, readBlob)));
  }
  const result = results.get(last ?? "");
  if (last !== undefined && result && said.length > 0) {
    // The call's own output stays in front, and the copy keeps its isError.
    results.set(last, { ...result, content: [...result.content, ...joinTexts(said)] });
  }
  return results;
}

async function mcpResult(
  { content, isError }: ToolResultPart,
  readBlob: ReadBlob,
): Promise<McpToolResult> {
  const items: McpContent[] = [];
  for (const part of content) {
    if (part.type === "image") {
      const data = toBase64(await readBlob(part.blob));
      items.push({ type: "image", data, mimeType: part.mime });
    } else if (part.text) items.push({ type: "text", text: part.text });
  }
  // The content is never empty: a call that gave only empty texts answers "(no output)".
  return {
    content: items.length > 0 ? items : [{ type: "text", text: "(no output)" }],
    ...(isError && { isError }),
  };
}

async function mcpContent(parts: Message["parts"], readBlob: ReadBlob): Promise<McpContent[]> {
  const { text, images } = await readContent(parts, readBlob);
  return [
    ...(text ? [{ type: "text", text } as const] : []),
    ...images.map(
      ({ mime, bytes }) => ({ type: "image", data: toBase64(bytes), mimeType: mime }) as const,
    ),
  ];
}

/** One text before the images. */
function joinTexts(content: readonly McpContent[]): McpContent[] {
  // For example, text "a", an image and text "b" become "a\n\nb" followed by the image.
  const texts = content.flatMap((item) => (item.type === "text" ? item.text : []));
  const images = content.filter(({ type }) => type === "image");
  return [
    ...(texts.length > 0 ? [{ type: "text", text: texts.join("\n\n") } as const] : []),
    ...images,
  ];
}
