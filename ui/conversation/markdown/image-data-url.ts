/*
 * Fetches a stored picture and returns it unchanged if its type is listed and its address is short
 * enough. Otherwise it is redrawn at ever smaller sizes. A failed answer or a picture that stays
 * too long gives null, while network and decoding errors reject.
 */
import type { ConversationImage } from "./image-refs.ts";
import { largestDataUrl } from "./inline-image-refs.ts";

const DOWNSCALE_EDGES = [1600, 1200, 900, 640];
const INLINE_IMAGE_TYPES = new Set(["image/png", "image/jpeg", "image/webp", "image/gif"]);
const quality = 0.85;

/** A stored picture as a `data:` address, made smaller until it fits; null when it can't be had. */
export async function imageDataUrl(
  { blob, mime }: ConversationImage,
  urlOf: (sha256: string) => string,
): Promise<string | null> {
  const answer = await fetch(urlOf(blob));
  if (!answer.ok) return null;
  // `||` also lets an empty header fall back to the stored type.
  const type = answer.headers.get("content-type")?.split(";")[0]?.trim() || mime;
  const bytes = new Blob([await answer.arrayBuffer()], { type });
  if (INLINE_IMAGE_TYPES.has(type)) {
    const whole = await dataUrl(bytes);
    // The limit applies to the encoded text, which is about a third longer than the bytes.
    if (whole.length <= largestDataUrl) return whole;
  }
  return downscaled(await createImageBitmap(bytes));
}

function downscaled(picture: ImageBitmap): string | null {
  const canvas = document.createElement("canvas");
  for (const edge of DOWNSCALE_EDGES) {
    // At edge 1600, 4000×3000 gets scale 0.4 and becomes 1600×1200. The cap at 1 keeps small
    // pictures from growing.
    const scale = Math.min(1, edge / Math.max(picture.width, picture.height));
    // At least one pixel, since a very narrow side could round to 0.
    canvas.width = Math.max(1, Math.round(picture.width * scale));
    canvas.height = Math.max(1, Math.round(picture.height * scale));
    canvas.getContext("2d")?.drawImage(picture, 0, 0, canvas.width, canvas.height);
    for (const type of ["image/webp", "image/jpeg"]) {
      const url = canvas.toDataURL(type, quality);
      // Browsers answer with a PNG when they can't write the type.
      if (url.startsWith(`data:${type}`) && url.length <= largestDataUrl) return url;
    }
  }
  return null;
}

function dataUrl(bytes: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error ?? new Error("The image could not be read."));
    reader.readAsDataURL(bytes);
  });
}
