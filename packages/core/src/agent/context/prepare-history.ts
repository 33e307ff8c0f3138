import { escapeAttr } from "@velmora/protocol/escape-attr";
import { imageId } from "@velmora/protocol/images";
import type { DocumentPart, Message, Part, ToolResultPart } from "@velmora/protocol/messages";
import type { ModelInfo } from "@velmora/protocol/models";
import { escapeTags, MESSAGE_TAGS } from "@velmora/protocol/tags";
import { canExtractText, PDF_MIME } from "../../files/extract-text.ts";
import { wellFormed } from "../../well-formed.ts";
import { answerDanglingToolCalls } from "./dangling-calls.ts";
import { keepRecentGenerated, keepRecentScreenshots } from "./recent-images.ts";
import { capToolResults } from "./shrink-history.ts";

/** Who takes part in a shared session, by participant id; the host also under the empty text. */
export type Senders = ReadonlyMap<string, Sender>;

interface Sender {
  readonly name: string;
  readonly host: boolean;
}

export interface HistoryOptions {
  readonly model: Pick<ModelInfo, "tier" | "capabilities">;
  /** A tool result that is longer is cut. */
  readonly resultChars: number;
  /** The model has tools that take images by their id. */
  readonly nameImages: boolean;
  readonly senders: Senders | undefined;
  readonly textOf: (blob: string, mime: string) => Promise<string>;
}

/** Turns stored messages into what the model is sent. */
export async function prepareHistory(
  messages: readonly Message[],
  options: HistoryOptions,
): Promise<Message[]> {
  const { model, resultChars } = options;
  const isCompact = model.tier === "compact";
  const rewritten: Message[] = [];
  for (const stored of messages) {
    const message = { ...stored, parts: wellFormed(stored.parts) };
    const parts = await rewrite(message, options);
    // A note for the transcript alone leaves nothing, and providers refuse empty messages.
    if (parts.length > 0 || message.role !== "user") rewritten.push({ ...message, parts });
  }
  const pruned = keepRecentGenerated(
    keepRecentScreenshots(rewritten, isCompact ? 1 : 3),
    isCompact ? 1 : 4,
  );
  return answerDanglingToolCalls(capToolResults(pruned, resultChars));
}

async function rewrite(message: Message, options: HistoryOptions): Promise<Part[]> {
  const parts: Part[] = [];
  for (const part of message.parts) parts.push(...(await rewritePart(part, message, options)));
  const { senders } = options;
  if (!senders || message.role !== "user" || message.kind !== "normal") return parts;
  // Behind the system's own notes: nothing that follows the tag is anybody else's.
  const notes = message.parts.findIndex((part) => part.type !== "context");
  const leading = message.parts.slice(0, notes === -1 ? undefined : notes);
  return parts.toSpliced(leading.filter(isTold).length, 0, textPart(senderTag(message, senders)));
}

async function rewritePart(
  part: Part,
  { role }: Message,
  options: HistoryOptions,
): Promise<Part[]> {
  const { model, nameImages } = options;
  switch (part.type) {
    case "context":
      return isTold(part) ? [textPart(`<context-update>\n${part.text}\n</context-update>`)] : [];
    case "text":
      return [role === "user" ? textPart(escaped(part.text)) : part];
    case "image": {
      if (model.capabilities.vision) {
        return nameImages ? [part, textPart(`[Image ${imageId(part.blob)}]`)] : [part];
      }
      const id = nameImages ? ` (${imageId(part.blob)})` : "";
      return [textPart(`[An image${id} was attached, but this model cannot view images.]`)];
    }
    case "tool_result":
      return [rewriteResult(part, options)];
    case "document":
      return rewriteDocument(part, options);
    case "thinking":
    case "tool_call":
      return [part];
  }
}

function rewriteResult(
  result: ToolResultPart,
  { model, nameImages }: HistoryOptions,
): ToolResultPart {
  const { vision } = model.capabilities;
  if (!result.content.some((item) => item.type === "image")) return result;
  if (vision && (!nameImages || result.generated)) return result;
  const content = result.content.flatMap((item) => {
    if (item.type === "text") return item;
    if (vision) return [item, textPart(`[Image ${imageId(item.blob)}]`)];
    const id = nameImages ? ` (${imageId(item.blob)})` : "";
    return textPart(`[An image${id}, which this model cannot view.]`);
  });
  return { ...result, content };
}

async function rewriteDocument(
  document: DocumentPart,
  { model, textOf }: HistoryOptions,
): Promise<Part[]> {
  const { blob, mime, path } = document;
  const name = escaped(document.name);
  if (mime === PDF_MIME && model.capabilities.pdf) {
    if (path === undefined) return [document];
    return [document, textPart(`[${name} is also saved in the folder as ${escaped(path)}.]`)];
  }
  // One broken file mustn't end the conversation that holds it.
  const text = canExtractText(mime) ? await textOf(blob, mime).catch(() => null) : null;
  if (text !== null) {
    const saved = path === undefined ? "" : ` path="${escapeAttr(path)}"`;
    const opening = `<document name="${escapeAttr(document.name)}"${saved}>`;
    return [textPart(`${opening}\n${escaped(text)}\n</document>`)];
  }
  const file = `[Attached file ${name} (${escaped(mime)})`;
  return [
    textPart(
      path === undefined
        ? `${file} cannot be read by this model.]`
        : `${file}, saved in the folder as ${escaped(path)}: open, unpack or convert it there with the tools.]`,
    ),
  ];
}

function senderTag({ author = "" }: Message, senders: Senders): string {
  const { name, host } = senders.get(author) ?? { name: "someone who left", host: false };
  const safeName = name.replaceAll('"', "'").replace(/[<>&]/g, "");
  return `<sender name="${safeName}"${host ? ' role="host"' : ""}/>`;
}

const isTold = (part: Part) => part.type === "context" && part.text !== "";

const textPart = (text: string) => ({ type: "text" as const, text });

/** Also the tags around people's messages: nobody may write in somebody else's name. */
const escaped = (text: string) => escapeTags(text, MESSAGE_TAGS);
