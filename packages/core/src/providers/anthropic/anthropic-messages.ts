/*
 * Converts the protocol's messages into the blocks and alternating messages of the Messages API.
 * Each message is converted according to its side: user parts may need blobs read, while assistant
 * parts are filtered by whose thinking they carry. Neighbours on the same side are then merged,
 * and tool results are moved to the front of the merged message. The block types describe what is
 * sent, and the two predicates let the code for bodies and caching tell blocks apart.
 */
import type { DocumentPart, ImagePart, Message, Part } from "@velmora/protocol/messages";
import { rec, str } from "../../loose-values.ts";
import { toBase64 } from "../images/data-url.ts";
import type { AdapterDeps } from "../model-adapter.ts";
import { documentAsText, isTextDocument } from "../prompt-text.ts";
import { portableCallId, portableToolName } from "../tool-calls/portable-call.ts";

type ReadBlob = AdapterDeps["readBlob"];

/**
 * The only block field that isn't readonly, because applyCacheControl sets it in place once the
 * messages are complete.
 */
export interface Cacheable {
  /** Everything up to here is kept for the next request. */
  cache_control?: { readonly type: "ephemeral" };
}

export interface TextBlock extends Cacheable {
  readonly type: "text";
  readonly text: string;
}
interface ImageBlock extends Cacheable {
  readonly type: "image";
  readonly source: Source<"base64">;
}
interface DocumentBlock extends Cacheable {
  readonly type: "document";
  readonly source: Source<"base64" | "text">;
  readonly title: string;
}
interface Source<Kind> {
  readonly type: Kind;
  readonly media_type: string;
  readonly data: string;
}
interface ToolResultBlock extends Cacheable {
  readonly type: "tool_result";
  readonly tool_use_id: string;
  readonly content?: readonly AnthropicBlock[];
  readonly is_error?: true;
}
interface ToolUseBlock extends Cacheable {
  readonly type: "tool_use";
  readonly id: string;
  readonly name: string;
  readonly input: Readonly<Record<string, unknown>>;
}
/**
 * Both forms go back as they came: one has readable text with its signature, the other nothing but
 * opaque data.
 */
type ThinkingBlock =
  | { readonly type: "thinking"; readonly thinking: string; readonly signature: string }
  | { readonly type: "redacted_thinking"; readonly data: string };

export type AnthropicBlock =
  TextBlock | ImageBlock | DocumentBlock | ToolResultBlock | ToolUseBlock | ThinkingBlock;

export interface AnthropicMessage {
  readonly role: "user" | "assistant";
  readonly content: AnthropicBlock[];
}

/**
 * The conversation with the two sides taking turns, as the API wants it.
 * @param providerType whose thinking goes back: nobody else's is signed
 */
export async function toAnthropicMessages(
  messages: readonly Message[],
  providerType: string,
  readBlob: ReadBlob,
): Promise<AnthropicMessage[]> {
  const output: AnthropicMessage[] = [];
  for (const { role: author, parts } of messages) {
    // Any author other than the assistant counts as the user's side.
    const role = author === "assistant" ? "assistant" : "user";
    const blocks =
      role === "user" ? await userBlocks(parts, readBlob) : assistantBlocks(parts, providerType);
    // This has to come before the look at the last message. If an assistant message between two
    // user messages yields no blocks, those two become neighbours and must be merged.
    if (blocks.length === 0) continue;
    const last = output.at(-1);
    // Extends an array that was built here, so the messages passed in stay as they are.
    if (last?.role === role) last.content.push(...blocks);
    else output.push({ role, content: blocks });
  }
  // The sort is stable, so only the groups move: text, result A, result B becomes result A, result
  // B, text. Assistant messages hold no results and keep their order.
  return output.map(({ role, content }) => ({
    role,
    // Only at the beginning of a message do results count for the calls before it.
    content: content.toSorted((a, b) => Number(isResult(b)) - Number(isResult(a))),
  }));
}

export function isThinking(block: AnthropicBlock): block is ThinkingBlock {
  return block.type === "thinking" || block.type === "redacted_thinking";
}

export const isResult = (block: AnthropicBlock): boolean => block.type === "tool_result";

async function userBlocks(parts: readonly Part[], readBlob: ReadBlob): Promise<AnthropicBlock[]> {
  const blocks: AnthropicBlock[] = [];
  // Blobs are read one after another, which keeps the blocks in the order of the parts. Types
  // without a case add nothing.
  for (const part of parts) {
    switch (part.type) {
      case "text":
      case "context":
        blocks.push(...textBlocks(part.text));
        break;
      case "image":
        blocks.push(await imageBlock(part, readBlob));
        break;
      case "document":
        blocks.push(await documentBlock(part, readBlob));
        break;
      case "tool_result": {
        // Calls itself, so a result can hold images and documents as well. If only blank text was
        // in it, content is left out, yet is_error can still be set because every() is true for an
        // empty list.
        const content = await userBlocks(part.content, readBlob);
        blocks.push({
          type: "tool_result",
          tool_use_id: portableCallId(part.callId),
          ...(content.length > 0 && { content }),
          // A result that is marked as an error may hold nothing but text.
          ...(part.isError && content.every(({ type }) => type === "text") && { is_error: true }),
        });
      }
    }
  }
  return blocks;
}

/** The API refuses blank text, of which models write a lot between their calls. */
function textBlocks(text: string): TextBlock[] {
  // Only the test trims: " a " is sent with its spaces, while "\n" yields no block.
  return text.trim() ? [{ type: "text", text }] : [];
}

async function imageBlock({ mime, blob }: ImagePart, readBlob: ReadBlob): Promise<ImageBlock> {
  const data = toBase64(await readBlob(blob));
  return { type: "image", source: { type: "base64", media_type: mime, data } };
}

async function documentBlock(
  document: DocumentPart,
  readBlob: ReadBlob,
): Promise<DocumentBlock | TextBlock> {
  const { mime, name: title } = document;
  const bytes = await readBlob(document.blob);
  // There are three outcomes: a PDF goes as base64, a text document as decoded text, and anything
  // else as a plain text block made by documentAsText.
  if (mime === "application/pdf") {
    const source = { type: "base64", media_type: mime, data: toBase64(bytes) } as const;
    return { type: "document", source, title };
  }
  if (!isTextDocument(mime)) return { type: "text", text: documentAsText(document, bytes) };
  // Malformed UTF-8 doesn't throw here but becomes replacement characters. The block says
  // text/plain whatever the document's own type is.
  const data = new TextDecoder().decode(bytes);
  return { type: "document", source: { type: "text", media_type: "text/plain", data }, title };
}

/** A reply can't end with thinking, so one that broke off there loses it. */
function assistantBlocks(parts: readonly Part[], providerType: string): AnthropicBlock[] {
  const blocks = parts.flatMap((part) => assistantBlock(part, providerType));
  // With thinking, text, thinking the last other block is at 1, so the first two stay. With
  // thinking alone the index is -1, the slice is empty and the whole message is skipped.
  return blocks.slice(0, blocks.findLastIndex((block) => !isThinking(block)) + 1);
}

function assistantBlock(part: Part, providerType: string): AnthropicBlock[] {
  if (part.type === "text") return textBlocks(part.text);
  if (part.type === "tool_call") {
    const { id, name, input } = part;
    // The id takes the same way through portableCallId as in userBlocks; if only one side did, a
    // result could lose its call.
    return [
      {
        type: "tool_use",
        id: portableCallId(id),
        name: portableToolName(name),
        input: rec(input),
      },
    ];
  }
  // Parts of any other type are dropped here as well, not just foreign thinking.
  if (part.type !== "thinking" || part.provider !== providerType) return [];
  const { text, replay, redacted } = part;
  if (redacted) {
    // The replay data may be a bare string, as AnthropicReply emits it, or a record with the value
    // under a name. Without a value the part is left out.
    const data = str(replay) ?? str(rec(replay).data);
    return data ? [{ type: "redacted_thinking", data }] : [];
  }
  const signature = str(replay) ?? str(rec(replay).signature);
  return signature ? [{ type: "thinking", thinking: text, signature }] : [];
}
