import { cutText } from "../cut-text.ts";
import type { BlobStore } from "../store/blob-store.ts";
import { EXTRACT_MAX_CHARS, type ExtractedText, extractText } from "./extract-text.ts";

/** How many documents are remembered, so that their texts take some 60 MB at most. */
const REMEMBERED = 64;

/**
 * The texts of stored documents. A conversation needs those of its attachments for every request, so
 * each is read once while it is in use.
 */
export class BlobTexts {
  readonly #blobs: Pick<BlobStore, "read">;
  /** By type and blob, the longest unused first. */
  readonly #texts = new Map<string, Promise<ExtractedText>>();

  constructor(blobs: Pick<BlobStore, "read">) {
    this.#blobs = blobs;
  }

  /** At most `EXTRACT_MAX_CHARS`, whatever is asked for. */
  async text(
    { blob, mime }: { readonly blob: string; readonly mime: string },
    maxChars = EXTRACT_MAX_CHARS,
  ): Promise<ExtractedText> {
    const { text, truncated } = await this.#remembered(blob, mime);
    return { text: cutText(text, maxChars), truncated: truncated || text.length > maxChars };
  }

  #remembered(blob: string, mime: string): Promise<ExtractedText> {
    const key = `${mime} ${blob}`;
    const text = this.#texts.get(key) ?? this.#extract(key, blob, mime);
    this.#texts.delete(key);
    this.#texts.set(key, text);
    const [oldest] = this.#texts.keys();
    if (this.#texts.size > REMEMBERED && oldest) this.#texts.delete(oldest);
    return text;
  }

  async #extract(key: string, blob: string, mime: string): Promise<ExtractedText> {
    try {
      return await extractText(await this.#blobs.read(blob), mime);
    } catch (error) {
      this.#texts.delete(key);
      throw error;
    }
  }
}
