import { imageSize, MAX_PIXELS, sniffMime } from "./image-header.ts";

const MOST_KNOWN = 10_000;
/** By SHA-256, since a conversation sends the same images every time. The oldest first. */
const known = new Map<string, Promise<boolean>>();

/** Whether an image can be decoded: no provider takes one that can't, nor any request that holds it. */
export function isReadable(sha256: string, bytes: Uint8Array): Promise<boolean> {
  const readable = known.get(sha256) ?? decodes(bytes);
  known.set(sha256, readable);
  for (const oldest of known.keys()) {
    if (known.size <= MOST_KNOWN) break;
    known.delete(oldest);
  }
  return readable;
}

async function decodes(bytes: Uint8Array): Promise<boolean> {
  if (!sniffMime(bytes)) return false;
  const { width, height } = imageSize(bytes) ?? { width: 0, height: 0 };
  // Nothing decodes as large an image here; its provider may.
  if (width * height > MAX_PIXELS) return true;
  // Loaded for the first image: most conversations have none.
  const { default: sharp } = await import("sharp");
  try {
    const image = sharp(bytes, { limitInputPixels: MAX_PIXELS, failOn: "error" });
    // Takes every pixel into account without keeping them.
    await image.resize(1, 1, { fit: "fill" }).raw().toBuffer();
    return true;
  } catch {
    return false;
  }
}
