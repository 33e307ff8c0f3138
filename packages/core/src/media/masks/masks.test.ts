/*
 * Sends masks drawn pixel by pixel through `normaliseMask` and the forms made from it, then
 * decodes the PNGs to compare them. Pictures are plain white, since only their size matters to a
 * mask. Small masks are worked on in place, large ones in a worker, and refusals must read the
 * same from both.
 */
import { madePng } from "@velmora/testkit/media-server/made-png";
import sharp from "sharp";
import { expect, test } from "vitest";
import { decode } from "../../providers/images/image-raster.ts";
import type { ImageInput } from "../media-adapter.ts";
import { blackChanges, normaliseMask, transparentChanges } from "./mask-forms.ts";

const WHITE = [255, 255, 255, 255];
const BLACK = [0, 0, 0, 255];
const CLEAR = [0, 0, 0, 0];

function png(width: number, height: number, pixels: number[][]): Promise<Buffer> {
  const raw = { width, height, channels: 4 } as const;
  return sharp(Uint8Array.from(pixels.flat()), { raw }).png().toBuffer();
}

const picture = async (width: number, height: number) => ({
  bytes: new Uint8Array(await png(width, height, Array(width * height).fill(WHITE))),
});

async function pixelsOf({ bytes, mime }: ImageInput): Promise<number[][]> {
  const { data = [] } = (await decode(bytes, mime)) ?? {};
  return Array.from({ length: data.length / 4 }, (_, at) => [...data.slice(at * 4, at * 4 + 4)]);
}

test("a mask gets the size of its picture, and each service its own marks", async () => {
  const mask = await normaliseMask(await png(2, 1, [CLEAR, WHITE]), await picture(4, 2));
  // Going from 2×1 to 4×2 doubles each pixel both ways, so both rows are alike. The clear pixel
  // counts as staying.
  const rows = <Pixel>(kept: Pixel, changed: Pixel) =>
    [1, 2].flatMap(() => [kept, kept, changed, changed]);
  expect(await pixelsOf(mask)).toEqual(rows(BLACK, WHITE));
  expect(await pixelsOf(await blackChanges(mask))).toEqual(rows(WHITE, BLACK));
  expect(await pixelsOf(await transparentChanges(mask))).toEqual(rows(BLACK, CLEAR));
  // Half of four pixels is enough.
  const fine = await png(4, 2, [WHITE, BLACK, BLACK, BLACK, WHITE, BLACK, BLACK, BLACK]);
  // The left block averages 510 / 4 = 127.5, which rounds to 128 and just counts as a change.
  expect(await pixelsOf(await normaliseMask(fine, await picture(2, 1)))).toEqual([WHITE, BLACK]);
});

test("what is no mask is refused before it costs anything", async () => {
  const huge = await png(1, 1, [WHITE]);
  // A PNG's header holds the width at byte 16 and the height at byte 20. 6001 × 6000 is 36,006,000
  // pixels, just above the limit of 36,000,000.
  huge.writeUInt32BE(6001, 16);
  huge.writeUInt32BE(6000, 20);
  // 128 lies between 40 and 215, so only half of that mask's pixels are extreme, short of the 0.9
  // needed.
  const grey = [128, 128, 128, 255];
  const cases: [mask: Buffer, message: string][] = [
    [Buffer.from("text"), "isn't an image."],
    [Buffer.from("GIF89a\x01\0\x01\0"), "must be a PNG or JPEG."],
    [huge, "is too large to be a mask."],
    [(await png(1, 1, [WHITE])).subarray(0, 40), "can't be read."],
    [await png(2, 1, [grey, WHITE]), "is a picture, not a mask: a mask is only black and white."],
    [await png(2, 1, [CLEAR, BLACK]), "marks nothing to change."],
    [await png(1, 1, [WHITE]), "marks the whole image. Leave the mask out to change all of it."],
  ];
  const image = await picture(2, 1);
  for (const [mask, message] of cases) {
    await expect(normaliseMask(mask, image)).rejects.toThrow(message);
  }
  // The picture is measured before the mask is read, so its error comes first.
  await expect(normaliseMask(huge, { bytes: new Uint8Array() })).rejects.toThrow("be measured");
});

test("a large mask is worked on beside everybody else", async () => {
  // 600,000 pixels exceed the 250,000 that are handled in place, although the mask itself has two.
  const image = { bytes: new Uint8Array(madePng(1000, 600)) };
  const mask = await normaliseMask(await png(2, 1, [BLACK, WHITE]), image);
  const { width, height } = await sharp(mask.bytes).metadata();
  expect([width, height]).toEqual([1000, 600]);
  // A refusal inside the worker must arrive with its message intact.
  const blank = await png(2, 1, [BLACK, CLEAR]);
  await expect(normaliseMask(blank, image)).rejects.toThrow("marks nothing to change.");
});
