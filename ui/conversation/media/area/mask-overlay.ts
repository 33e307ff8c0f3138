import { blobUrl } from "../../../client/blob-url.ts";

const MASK_PREVIEW_SIDE = 320;
/** How strongly a marked area is tinted, in red. */
const tint = { red: 244, green: 63, blue: 94, alpha: 0.55 };
const { red, green, blue, alpha } = tint;
export const MASK_OVERLAY_COLOR = `rgba(${red}, ${green}, ${blue}, ${alpha})`;

/** Turns a black-and-white mask into the tint that lies over its white parts. */
export function tintMask(pixels: Uint8ClampedArray): void {
  for (let index = 0; index < pixels.length; index += 4) {
    const [red = 0, green = 0, blue = 0, alpha = 0] = pixels.subarray(index, index + 4);
    const white = ((red + green + blue) / 3) * (alpha / 255);
    pixels.set([tint.red, tint.green, tint.blue, Math.round(white * tint.alpha)], index);
  }
}

/** A stored mask as a small tinted picture; null when it can't be read or drawn. */
export async function maskOverlayDataUrl(maskBlob: string): Promise<string | null> {
  const response = await fetch(blobUrl(maskBlob));
  if (!response.ok) return null;
  const mask = await createImageBitmap(await response.blob());
  const factor = Math.min(1, MASK_PREVIEW_SIDE / Math.max(mask.width, mask.height));
  const canvas = document.createElement("canvas");
  canvas.width = Math.max(1, Math.round(mask.width * factor));
  canvas.height = Math.max(1, Math.round(mask.height * factor));
  const context = canvas.getContext("2d");
  if (!context) return null;
  context.drawImage(mask, 0, 0, canvas.width, canvas.height);
  mask.close();
  const image = context.getImageData(0, 0, canvas.width, canvas.height);
  tintMask(image.data);
  context.putImageData(image, 0, 0);
  return canvas.toDataURL("image/png");
}
