/** The ways in which services want an area marked. */
import sharp from "sharp";
import { HALF, type MaskRaster, readMask } from "./mask-raster.ts";
import type { ImageInput } from "./media-adapter.ts";

/** How masks are kept here and given to dialects: white changes, black stays. */
export function whiteChanges(mask: MaskRaster, name = "mask.png"): Promise<ImageInput> {
  return png(mask, name, 3, (changes) => (changes ? [255, 255, 255] : [0, 0, 0]));
}

export async function blackChanges(mask: ImageInput): Promise<ImageInput> {
  return png(await readMask(mask.bytes), mask.name, 3, (changes) =>
    changes ? [0, 0, 0] : [255, 255, 255],
  );
}

/**
 * Alpha alone carries the mark here, since both colours are black; hence four channels.
 */
export async function transparentChanges(mask: ImageInput): Promise<ImageInput> {
  return png(await readMask(mask.bytes), mask.name, 4, (changes) =>
    changes ? [0, 0, 0, 0] : [0, 0, 0, 255],
  );
}

/**
 * Encodes a raster as a PNG of two colours. `colour` must return exactly `channels` numbers, or
 * pixels would overlap or leave gaps.
 */
async function png(
  { width, height, change }: MaskRaster,
  name: string,
  channels: 3 | 4,
  colour: (changes: boolean) => readonly number[],
): Promise<ImageInput> {
  const changed = colour(true);
  const kept = colour(false);
  const data = new Uint8Array(change.length * channels);
  change.forEach((value, pixel) => {
    // Soft edges turn hard here: a value of `HALF` or more counts as a change. With three
    // channels, pixel 2 starts at byte 6.
    data.set(value >= HALF ? changed : kept, pixel * channels);
  });
  const bytes = await sharp(data, { raw: { width, height, channels } }).png().toBuffer();
  // Copied out of Node's Buffer into an array with a buffer of its own.
  return { bytes: new Uint8Array(bytes), mime: "image/png", name };
}
