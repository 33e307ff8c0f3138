import { type ImageMime, sniffMime } from "../../providers/images/image-header.ts";

const MAX_IMAGE_BYTES = 64 * 1_048_576;

/** The type of a picture that a service made. Fails with a sentence when it can't be kept. */
export function checkImage(bytes: Uint8Array): ImageMime {
  if (bytes.length === 0) throw new Error("The image came back empty.");
  if (bytes.length > MAX_IMAGE_BYTES) throw new Error("The image is larger than 64 MB.");
  const mime = sniffMime(bytes);
  if (!mime) throw new Error("What came back isn't an image Velmora can show.");
  return mime;
}
