import { parseJson, rec, str } from "../../loose-values.ts";
import { sniffMime } from "../../providers/images/image-header.ts";

/** The work so far, as the server sends it in a binary message. */
export interface PreviewFrame {
  readonly mime: string;
  /** In base64. */
  readonly data: string;
  readonly promptId?: string | undefined;
}

const PREVIEW = 1;
const PREVIEW_WITH_METADATA = 4;

/** Two numbers: the type, and the picture's format or the length of the metadata. */
const HEADER = 8;

const FORMATS: ReadonlyMap<number, string> = new Map([
  [1, "image/jpeg"],
  [2, "image/png"],
]);

/** Undefined for messages of any other kind. */
export function decodeFrame(frame: Uint8Array): PreviewFrame | undefined {
  if (frame.length <= HEADER) return undefined;
  const bytes = Buffer.from(frame.buffer, frame.byteOffset, frame.length);
  const detail = bytes.readUInt32BE(4);
  switch (bytes.readUInt32BE(0)) {
    case PREVIEW: {
      const mime = FORMATS.get(detail);
      return mime ? { mime, data: bytes.toString("base64", HEADER) } : undefined;
    }
    case PREVIEW_WITH_METADATA: {
      const image = bytes.subarray(HEADER + detail);
      const mime = sniffMime(image);
      const promptId = metadataPrompt(bytes.subarray(HEADER, HEADER + detail));
      return mime ? { mime, data: image.toString("base64"), promptId } : undefined;
    }
    default:
      return undefined;
  }
}

const metadataPrompt = (metadata: Buffer): string | undefined =>
  str(rec(parseJson(metadata.toString())).prompt_id);
