import { cutText } from "../cut-text.ts";
import { pdfText } from "./pdf-text.ts";

export interface ExtractedText {
  readonly text: string;
  /** There was more. */
  readonly truncated: boolean;
}

export const EXTRACT_MAX_CHARS = 400_000;

const DECODED_AT_ONCE = 64 * 1024;

export const PDF_MIME = "application/pdf";

/** Only the beginning counts: parameters and longer subtypes may follow. */
const textMime =
  /^(text\/|application\/(json|xml|javascript|typescript|x-yaml|yaml|toml|x-sh|sql|csv)|image\/svg\+xml)/;

export function canExtractText(mime: string): boolean {
  return mime === PDF_MIME || textMime.test(mime);
}

export async function extractText(
  bytes: Uint8Array,
  mime: string,
  maxChars = EXTRACT_MAX_CHARS,
): Promise<ExtractedText> {
  if (!canExtractText(mime)) throw new Error(`Cannot extract text from ${mime}`);
  const text = mime === PDF_MIME ? await pdfText(bytes, maxChars) : decode(bytes, maxChars);
  return { text: cutText(text, maxChars), truncated: text.length > maxChars };
}

/** Not much more than `maxChars`: a cut text keeps the whole one that it comes from in memory. */
function decode(bytes: Uint8Array, maxChars: number): string {
  const decoder = new TextDecoder();
  let text = "";
  for (let at = 0; at < bytes.length && text.length <= maxChars; at += DECODED_AT_ONCE) {
    text += decoder.decode(bytes.subarray(at, at + DECODED_AT_ONCE), { stream: true });
  }
  return text + decoder.decode();
}

export const estimateTokens = (text: string): number => Math.ceil(text.length / 4);
