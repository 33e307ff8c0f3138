/*
 * Decodes an image to pixels, scales it to the longest side allowed and tries encodings until one
 * fits the byte limit. Anything but a JPEG is tried as PNG first, which keeps transparency; then
 * come JPEGs of falling quality, and the same qualities again at smaller sizes. An image that
 * can't be decoded ends this at once.
 */
import { decode, encodeJpeg, encodePng, type Raster, reduce } from "./image-raster.ts";

export interface ShrinkOrder {
  readonly bytes: Uint8Array;
  readonly mime: string;
  readonly maxSide: number | undefined;
  readonly maxBytes: number;
}

export interface ShrunkImage {
  readonly bytes: Uint8Array;
  readonly mime: string;
  readonly width: number;
  readonly height: number;
}

export type ShrinkOutcome = ShrunkImage | "unreadable" | "too large";

const JPEG_QUALITIES = [90, 80, 70, 60];
const MOST_SIZES = 5;
const NEXT_SIZE = 0.75;

/** The best copy of an image that keeps both limits, or why there is none. */
export async function shrinkImage({
  bytes,
  mime,
  maxSide,
  maxBytes,
}: ShrinkOrder): Promise<ShrinkOutcome> {
  const original = await decode(bytes, mime, { upright: true, webpToo: true });
  if (!original) return "unreadable";
  const longest = Math.max(original.width, original.height);
  // Capped at 1 so that nothing is enlarged: 4000 by 3000 with a limit of 2000 becomes 2000 by
  // 1500.
  let raster = scaled(original, maxSide === undefined ? 1 : Math.min(1, maxSide / longest));
  if (mime !== "image/jpeg") {
    const png = await encodePng(raster);
    if (png.length <= maxBytes) return shrunk(raster, png, "image/png");
  }
  for (let size = 1; ; size += 1) {
    for (const quality of JPEG_QUALITIES) {
      const jpeg = await encodeJpeg(raster, quality);
      if (jpeg.length <= maxBytes) return shrunk(raster, jpeg, "image/jpeg");
    }
    // Checked after the qualities, so that the fifth size is still tried: at most 20 JPEGs.
    if (size === MOST_SIZES) return "too large";
    raster = scaled(raster, NEXT_SIZE);
  }
}

function scaled(raster: Raster, scale: number): Raster {
  if (scale === 1) return raster;
  // At least one pixel, or a very narrow image would lose a side.
  const side = (length: number) => Math.max(1, Math.round(length * scale));
  return reduce(raster, side(raster.width), side(raster.height));
}

function shrunk({ width, height }: Raster, bytes: Uint8Array, mime: string): ShrunkImage {
  return { bytes, mime, width, height };
}
