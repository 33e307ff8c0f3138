import { type Part, QUOTE_MAX_CHARS, QUOTE_MAX_COUNT } from "@velmora/protocol/messages";
import type { FileRef } from "@velmora/protocol/workspaces";
import { type ComposerAttachment, storedPreview } from "./attachment-store.ts";
import { blobUrl } from "./blob-url.ts";
import { isInlineImageMime } from "./file-types.ts";
import { newId } from "./new-id.ts";

/** The quotes with one more: no empty one, none twice, at most five. */
export function withQuote(quotes: readonly string[], text: string): readonly string[] {
  const quote = text.trim().slice(0, QUOTE_MAX_CHARS);
  const isNew = quote !== "" && !quotes.includes(quote) && quotes.length < QUOTE_MAX_COUNT;
  return isNew ? [...quotes, quote] : quotes;
}

/** What a message carries besides its text. */
export function attachedParts(
  quotes: readonly string[],
  items: readonly ComposerAttachment[],
): Part[] {
  const quoted = quotes.map(
    (text): Part => ({ type: "context", text: "", notice: { kind: "quote", text } }),
  );
  const files = items.flatMap(({ status, file, mime, name }): Part[] => {
    if (status !== "ready" || !file) return [];
    const { blob } = file;
    return [
      isInlineImageMime(mime)
        ? { type: "image", mime, blob }
        : { type: "document", mime, blob, name },
    ];
  });
  return [...quoted, ...files];
}

export const quotesOfParts = (parts: readonly Part[]): string[] =>
  parts.flatMap((part) =>
    part.type === "context" && part.notice?.kind === "quote" ? [part.notice.text] : [],
  );

/** The files of a sent message as those of a message box that edits it. */
export function attachmentsOfParts(parts: readonly Part[]): ComposerAttachment[] {
  return parts.flatMap((part) => {
    if (part.type !== "image" && part.type !== "document") return [];
    const { mime, blob } = part;
    const name = part.type === "document" ? part.name : `Image.${mime.split("/")[1] || "png"}`;
    const stored = { kind: "upload", tokens: null, createdAt: 0 } as const;
    const file: FileRef = { id: "", name, mime, size: 0, blob, ...stored };
    const preview = storedPreview({ mime, file });
    return [{ key: newId(), name, mime, size: 0, status: "ready", preview, file }];
  });
}

/** A sent message doesn't say how large its files are. */
export async function storedSize(blob: string): Promise<number | null> {
  try {
    const answer = await fetch(blobUrl(blob));
    return answer.ok ? (await answer.blob()).size : null;
  } catch {
    return null;
  }
}
