/** All that touches each pixel of a mask, of which there may be millions. */
import type { ImageSize } from "@velmora/protocol/images";
import sharp from "sharp";
import { MaskError } from "./mask-error.ts";
import { HALF, type MaskRaster, readMask, resizeMask } from "./mask-raster.ts";

export type MaskOrder =
  /** From a mask as somebody drew it, for a picture of this size. */
  | { readonly form: "white"; readonly bytes: Uint8Array; readonly size: ImageSize }
  /** From a mask in the form "white". */
  | { readonly form: "black" | "transparent"; readonly bytes: Uint8Array };

/** The mask as a PNG in which the pixels that change have the form's colour. */
export async function workOnMask(order: MaskOrder): Promise<Uint8Array<ArrayBuffer>> {
  const mask = await readMask(order.bytes);
  return png(order.form === "white" ? shaped(mask, order.size) : mask, COLOURS[order.form]);
}

/** Values so close to the end of the scale count as black or white. */
const EXTREME = 40;
/** Soft edges are fine, pictures aren't. */
const MIN_EXTREME_SHARE = 0.9;

function shaped(drawn: MaskRaster, { width, height }: ImageSize): MaskRaster {
  const isExtreme = (value: number) => value <= EXTREME || value >= 255 - EXTREME;
  if (share(drawn.change, isExtreme) < MIN_EXTREME_SHARE) {
    throw new MaskError("is a picture, not a mask: a mask is only black and white.");
  }
  const mask = resizeMask(drawn, width, height);
  const coverage = share(mask.change, (value) => value >= HALF);
  if (coverage === 0) throw new MaskError("marks nothing to change.");
  if (coverage === 1) {
    throw new MaskError("marks the whole image. Leave the mask out to change all of it.");
  }
  return mask;
}

function share(values: Uint8Array, counts: (value: number) => boolean): number {
  let counted = 0;
  for (const value of values) if (counts(value)) counted += 1;
  return counted / values.length;
}

/** The channels of a pixel that changes, and of one that stays. */
const COLOURS = {
  white: { changed: [255, 255, 255], kept: [0, 0, 0] },
  black: { changed: [0, 0, 0], kept: [255, 255, 255] },
  transparent: { changed: [0, 0, 0, 0], kept: [0, 0, 0, 255] },
} as const;

async function png(
  { width, height, change }: MaskRaster,
  { changed, kept }: (typeof COLOURS)[keyof typeof COLOURS],
): Promise<Uint8Array<ArrayBuffer>> {
  const channels = kept.length;
  const data = new Uint8Array(change.length * channels);
  let out = 0;
  for (const value of change) {
    for (const channel of value >= HALF ? changed : kept) data[out++] = channel;
  }
  return new Uint8Array(await sharp(data, { raw: { width, height, channels } }).png().toBuffer());
}
