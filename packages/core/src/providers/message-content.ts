/*
 * Reduces message parts to one text and a list of images. Blobs are read one after another, so the
 * images keep the order of their parts, while the text of documents comes after all the other
 * text.
 */
import type { Part } from "@velmora/protocol/messages";
import type { AdapterDeps, SystemBlock } from "./model-adapter.ts";
import { documentAsText, textOf } from "./prompt-text.ts";

/** A message's parts for a service that takes text and images alone. */
export interface MessageContent {
  readonly text: string;
  readonly images: readonly { readonly mime: string; readonly bytes: Uint8Array }[];
}

export async function readContent(
  parts: readonly Part[],
  readBlob: AdapterDeps["readBlob"],
): Promise<MessageContent> {
  const texts = [textOf(parts)];
  const images = [];
  for (const part of parts) {
    // A blob that can't be read rejects the whole call; no part is skipped silently.
    if (part.type === "document") texts.push(documentAsText(part, await readBlob(part.blob)));
    if (part.type === "image") images.push({ mime: part.mime, bytes: await readBlob(part.blob) });
  }
  return { text: joinTexts(texts), images };
}

export function systemText(blocks: readonly SystemBlock[]): string {
  return joinTexts(blocks.map(({ text }) => text));
}

function joinTexts(texts: readonly string[]): string {
  // Empty texts would otherwise leave stray blank lines.
  return texts.filter((text) => text !== "").join("\n\n");
}
