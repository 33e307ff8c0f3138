import { imageSize } from "../providers/images/image-header.ts";
import { whiteChanges } from "./mask-forms.ts";
import { HALF, MaskError, readMask, resizeMask } from "./mask-raster.ts";
import type { ImageInput } from "./media-adapter.ts";

/** Values so close to the end of the scale count as black or white. */
const EXTREME = 40;
/** Soft edges are fine, pictures aren't. */
const MIN_EXTREME_SHARE = 0.9;

/**
 * The mask that somebody drew as dialects get it: exactly as large as its picture, white where that
 * may change and black where it must stay.
 */
export async function normaliseMask(
  bytes: Uint8Array,
  image: Pick<ImageInput, "bytes">,
): Promise<ImageInput> {
  const size = imageSize(image.bytes);
  if (!size) throw new MaskError("the image it belongs to can't be measured.");
  const sent = await readMask(bytes);
  const isExtreme = (value: number) => value <= EXTREME || value >= 255 - EXTREME;
  if (share(sent.change, isExtreme) < MIN_EXTREME_SHARE) {
    throw new MaskError("is a picture, not a mask: a mask is only black and white.");
  }
  const mask = resizeMask(sent, size.width, size.height);
  const coverage = share(mask.change, (value) => value >= HALF);
  if (coverage === 0) throw new MaskError("marks nothing to change.");
  if (coverage === 1) {
    throw new MaskError("marks the whole image. Leave the mask out to change all of it.");
  }
  return whiteChanges(mask);
}

function share(values: Uint8Array, counts: (value: number) => boolean): number {
  let counted = 0;
  for (const value of values) if (counts(value)) counted += 1;
  return counted / values.length;
}
