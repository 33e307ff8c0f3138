/*
 * Turns the result of a tool call into the parts that a model gets. Blocks are taken in their
 * order: pictures of a known type go to the blob store and are named by hash, while the rest
 * becomes text that is masked and counted against one limit for the whole result. Notices about
 * cut or absent output are added at the end, once the total is known.
 */
import type { CallToolResult, ContentBlock } from "@modelcontextprotocol/client";
import type { ImagePart, TextPart } from "@velmora/protocol/messages";
import { cutText } from "../cut-text.ts";
import type { BlobStore } from "../store/blob-store.ts";
import type { ToolOutput } from "../tools/agent-tool.ts";

const MAX_OUTPUT_CHARS = 100_000;
const IMAGE_TYPES: readonly string[] = ["image/png", "image/jpeg", "image/gif", "image/webp"];

/**
 * What the model gets of a tool's result.
 * @param mask hides the connector's secrets in a text
 */
export async function toOutput(
  { content, structuredContent, isError }: CallToolResult,
  blobs: Pick<BlobStore, "put">,
  mask: (text: string) => string,
): Promise<ToolOutput> {
  const parts: (TextPart | ImagePart)[] = [];
  let chars = 0;
  // Masks before cutting, because a secret cut in half would no longer be recognized. The full
  // length is counted even when little or nothing fits, so the notice can tell the real total.
  const addText = (raw: string) => {
    const text = mask(raw);
    // After a text that went over the limit the difference is negative, hence the lower bound of
    // 0.
    const fitting = cutText(text, Math.max(0, MAX_OUTPUT_CHARS - chars));
    chars += text.length;
    if (fitting) parts.push({ type: "text", text: fitting });
  };

  for (const block of content) {
    if (block.type === "image" && IMAGE_TYPES.includes(block.mimeType)) {
      const { mimeType: mime, data } = block;
      const { sha256 } = await blobs.put(Buffer.from(data, "base64"), mime);
      parts.push({ type: "image", mime, blob: sha256 });
    } else {
      addText(block.type === "text" ? block.text : summarize(block));
    }
  }
  // Structured content is told only when there are no blocks at all; beside a block it is left
  // out.
  if (content.length === 0 && structuredContent !== undefined) {
    addText(JSON.stringify(structuredContent));
  }
  // The notice comes on top of the limit. Exactly 100,000 characters pass without one.
  if (chars > MAX_OUTPUT_CHARS) {
    const text = `\n[Output truncated: showing ${MAX_OUTPUT_CHARS} of ${chars} characters.]`;
    parts.push({ type: "text", text });
  }
  if (parts.length === 0) parts.push({ type: "text", text: "(no output)" });
  return isError ? { content: parts, isError } : { content: parts };
}

/** A line in place of what a model can't be shown. */
function summarize(block: ContentBlock): string {
  switch (block.type) {
    case "image":
      return `[An image (${block.mimeType}) that can't be shown here.]`;
    case "audio":
      return `[Audio (${block.mimeType}) that can't be played here.]`;
    case "resource_link": {
      const description = block.description ? ` – ${block.description}` : "";
      return `[Resource ${block.name}: ${block.uri}${inBrackets(block.mimeType)}${description}]`;
    }
    case "resource": {
      const { resource } = block;
      if ("text" in resource) return `[Resource ${resource.uri}]\n${resource.text}`;
      // Reckoned from the length of the base64 text without decoding it: four characters stand for
      // three bytes, so 8 characters give 6, padding included.
      const bytes = Math.floor(resource.blob.length * 0.75);
      const name = `${resource.uri}${inBrackets(resource.mimeType)}`;
      return `[Resource ${name}: ${bytes} bytes of binary data, not shown]`;
    }
    // A block of another type gives an empty text, for which `addText` adds no part.
    default:
      return "";
  }
}

const inBrackets = (mime: string | undefined) => (mime ? ` (${mime})` : "");
