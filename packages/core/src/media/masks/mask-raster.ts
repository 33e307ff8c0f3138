import { imageSize, sniffMime } from "../../providers/images/image-header.ts";
import { decode, spans } from "../../providers/images/image-raster.ts";
import { MaskError } from "./mask-error.ts";

/** What a mask says of each pixel, row by row from the top left: 0 stays, 255 changes. */
export interface MaskRaster {
  readonly width: number;
  readonly height: number;
  readonly change: Uint8Array;
}

const MAX_MASK_PIXELS = 36_000_000;

/** The least value that marks a change. */
export const HALF = 128;

/** Light marks what changes; what is transparent stays. */
export async function readMask(bytes: Uint8Array): Promise<MaskRaster> {
  const mime = sniffMime(bytes);
  const size = imageSize(bytes);
  if (!mime || !size) throw new MaskError("isn't an image.");
  if (mime !== "image/png" && mime !== "image/jpeg") throw new MaskError("must be a PNG or JPEG.");
  if (size.width * size.height > MAX_MASK_PIXELS) {
    throw new MaskError("is too large to be a mask.");
  }
  const raster = await decode(bytes, mime);
  if (!raster) throw new MaskError("can't be read.");

  const { width, height, data } = raster;
  const change = new Uint8Array(width * height);
  for (let pixel = 0, at = 0; pixel < change.length; pixel += 1, at += 4) {
    const red = data[at] ?? 0;
    const green = data[at + 1] ?? 0;
    const blue = data[at + 2] ?? 0;
    // Whole numbers, since sums of the usual fractions fall just short of a half.
    const light = 299 * red + 587 * green + 114 * blue;
    change[pixel] = Math.round((light * (data[at + 3] ?? 0)) / 255_000);
  }
  return { width, height, change };
}

/** Repeats pixels to enlarge, and takes their mean to shrink. */
export function resizeMask(mask: MaskRaster, width: number, height: number): MaskRaster {
  if (mask.width === width && mask.height === height) return mask;
  const change = new Uint8Array(width * height);
  const columns = spans(mask.width, width);
  let out = 0;
  for (const [top, bottom] of spans(mask.height, height)) {
    for (const [left, right] of columns) {
      let sum = 0;
      for (let y = top; y < bottom; y += 1) {
        for (let x = left; x < right; x += 1) sum += mask.change[y * mask.width + x] ?? 0;
      }
      change[out] = Math.round(sum / ((bottom - top) * (right - left)));
      out += 1;
    }
  }
  return { width, height, change };
}
