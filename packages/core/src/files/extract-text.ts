import { cutText } from "../cut-text.ts";
import { pdfText } from "./pdf-text.ts";

export interface ExtractedText {
  readonly text: string;
  /** There was more. */
  readonly truncated: boolean;
}

export const EXTRACT_MAX_CHARS = 400_000;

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
  const text = mime === PDF_MIME ? await pdfText(bytes, maxChars) : new TextDecoder().decode(bytes);
  return { text: cutText(text, maxChars), truncated: text.length > maxChars };
}

export const estimateTokens = (text: string): number => Math.ceil(text.length / 4);
