import { cutText } from "../cut-text.ts";
import type { BlobStore } from "../store/blob-store.ts";
import { EXTRACT_MAX_CHARS, type ExtractedText, extractText, PDF_MIME } from "./extract-text.ts";

/** How many PDFs' texts are remembered, so that they take some 50 MB at most. */
const REMEMBERED = 64;

/** The texts of stored documents. Reading a PDF takes long, so each is read once while it is in use. */
export class BlobTexts {
  readonly #blobs: Pick<BlobStore, "read">;
  /** By blob, the longest unused first. */
  readonly #pdfs = new Map<string, Promise<ExtractedText>>();

  constructor(blobs: Pick<BlobStore, "read">) {
    this.#blobs = blobs;
  }

  async text(
    document: { readonly blob: string; readonly mime: string },
    maxChars = EXTRACT_MAX_CHARS,
  ): Promise<ExtractedText> {
    if (document.mime !== PDF_MIME || maxChars > EXTRACT_MAX_CHARS) {
      return extractText(await this.#blobs.read(document.blob), document.mime, maxChars);
    }
    const { text, truncated } = await this.#pdf(document.blob);
    return { text: cutText(text, maxChars), truncated: truncated || text.length > maxChars };
  }

  #pdf(blob: string): Promise<ExtractedText> {
    const text = this.#pdfs.get(blob) ?? this.#extract(blob);
    this.#pdfs.delete(blob);
    this.#pdfs.set(blob, text);
    const [oldest] = this.#pdfs.keys();
    if (this.#pdfs.size > REMEMBERED && oldest) this.#pdfs.delete(oldest);
    return text;
  }

  async #extract(blob: string): Promise<ExtractedText> {
    try {
      return await extractText(await this.#blobs.read(blob), PDF_MIME);
    } catch (error) {
      this.#pdfs.delete(blob);
      throw error;
    }
  }
}
