/*
 * Checks the header reader, the fitting to limits, the reduction of pixels, the cache of results
 * and the overlay on pictures that sharp makes on the spot. `noise` pictures are used where a byte
 * limit has to be felt, `plain` ones mostly where the header alone counts. The tests of the cache
 * and the overlay need no real picture: they look at which entries survive, and in which order
 * they leave.
 */
import { randomBytes } from "node:crypto";
import sharp from "sharp";
import { expect, test } from "vitest";
import { BlobOverlay } from "./blob-overlay.ts";
import { fitImage, fitImageCached, MB } from "./fit-image.ts";
import { imageSize, sniffMime } from "./image-header.ts";
import { decode, encodeJpeg, reduce } from "./image-raster.ts";

/** A picture that hardly compresses. */
function noise(width: number, height: number) {
  // Three random bytes for each pixel, which must agree with `channels: 3` below.
  const data = randomBytes(width * height * 3);
  return sharp(data, { raw: { width, height, channels: 3 } });
}

/**
 * Four channels and a background with alpha 0, so the picture is wholly transparent.
 */
function plain(width: number, height: number) {
  return sharp({ create: { width, height, channels: 4, background: "#0000" } });
}

// The three WebP rows give three different first chunks: lossy, lossless, and the extended one
// that EXIF data calls for. In the JPEG row the EXIF segment stands before the frame, so the
// reader has to step over it. A width above 255 shows whether both of its bytes are read.
test.each([
  ["image/png", () => plain(301, 7).png()],
  [
    "image/jpeg",
    () =>
      plain(301, 7)
        .jpeg()
        .withExif({ IFD0: { Artist: "somebody" } }),
  ],
  ["image/gif", () => plain(301, 7).gif()],
  ["image/webp", () => noise(301, 7).webp()],
  ["image/webp", () => plain(301, 7).webp({ lossless: true })],
  [
    "image/webp",
    () =>
      noise(301, 7)
        .webp()
        .withExif({ IFD0: { Artist: "somebody" } }),
  ],
])("kind and size of an %s stand in its header", async (mime, make) => {
  const bytes = await make().toBuffer();
  expect(sniffMime(bytes)).toBe(mime);
  expect(imageSize(bytes)).toEqual({ width: 301, height: 7 });
  // A header cut off at any point may give no size, but it must not throw, as a read past the end
  // of a `DataView` would.
  for (let length = 0; length < 64; length += 1) imageSize(bytes.subarray(0, length));
});

test("an image that fits stays as it is, under its true type", async () => {
  const png = await noise(100, 80).png().toBuffer();
  const image = { bytes: png, mime: "image/png", width: 100, height: 80, changed: false };
  // Both limits are met exactly, so this also pins that they are inclusive.
  expect(await fitImage(png, "image/jpeg", 100, png.length)).toMatchObject({ ok: true, image });
  // Zeros match no signature: the declared type stays and the unknown size counts as fitting.
  const unknown = new Uint8Array(3 * MB);
  expect(await fitImage(unknown, "image/heic", 100, 4 * MB)).toMatchObject({
    image: { mime: "image/heic", width: 0, changed: false },
  });
});

test("an image is shrunk to the longest side, and on until its bytes fit", async () => {
  const png = await noise(400, 200).png().toBuffer();
  const fit = async (maxSide: number | undefined, maxBytes: number) => {
    const result = await fitImage(png, "image/png", maxSide, maxBytes);
    if (!result.ok) return result.reason;
    const { bytes, mime, width, height } = result.image;
    expect(bytes.length).toBeLessThanOrEqual(maxBytes);
    // What the result claims must agree with what its own bytes say.
    expect([sniffMime(bytes), imageSize(bytes)]).toEqual([mime, { width, height }]);
    return `${width}×${height} ${mime}`;
  };
  expect(await fit(200, MB)).toBe("200×100 image/png");
  // The same sides as above, but as PNG this noise stays over 20,000 bytes, so JPEG takes over
  // before the sides shrink any further.
  expect(await fit(200, 20_000)).toBe("200×100 image/jpeg");
  expect(await fit(undefined, 20_000)).toBe("300×150 image/jpeg");
  expect(await fit(undefined, 100)).toBe("could not be reduced to the size this provider takes");
});

test("a photo taken sideways is upright when it is reduced", async () => {
  // Orientation 6 is a quarter turn: 400×200 as stored is 200×400 as seen, which a longest side of
  // 200 makes 100×200.
  const photo = await noise(400, 200).withMetadata({ orientation: 6 }).jpeg().toBuffer();
  const result = await fitImage(photo, "image/jpeg", 200, MB);
  expect(result).toMatchObject({ image: { width: 100, height: 200, changed: true } });
});

test("an image that can't be reduced says why", async () => {
  // The copy has a buffer of its own that starts at offset 0. A Node `Buffer` may be a window into
  // a larger one, and the writes below would then miss the header.
  const header = new Uint8Array(await plain(1, 1).png().toBuffer());
  // Width and height stand at bytes 16 and 20 of a PNG. 20,000 × 20,000 is 400 million pixels,
  // four times `MAX_PIXELS`.
  new DataView(header.buffer).setUint32(16, 20_000);
  new DataView(header.buffer).setUint32(20, 20_000);
  const webp = await noise(300, 200).webp().toBuffer();
  // The header survives the cut, so the size is known and only the decoding fails.
  const cut = (await noise(300, 200).png().toBuffer()).subarray(0, 9_000);
  const reasons = [
    await fitImage(new Uint8Array(30 * MB), "image/png", 100, 20 * MB),
    await fitImage(webp, "image/webp", 100, MB),
    await fitImage(header, "image/png", 100, MB),
    await fitImage(cut, "image/png", 100, MB),
  ].map((result) => !result.ok && result.reason);
  expect(reasons).toEqual([
    "is 30.0 MB and can't be reduced",
    "(300×200 WEBP) is too large for this provider and can't be reduced; only PNG and JPEG can be",
    "(20000×20000) has too many pixels to reduce",
    "(300×200) could not be read to be reduced",
  ]);
});

test("transparent pixels neither darken their neighbours nor turn black", async () => {
  // An opaque red pixel, a transparent black one, and two transparent ones with a leftover colour.
  const data = Uint8Array.from([255, 0, 0, 255, 0, 0, 0, 0, 9, 9, 9, 0, 9, 9, 9, 0]);
  const reduced = reduce({ width: 4, height: 1, data }, 2, 1);
  // The first pair averages to half the alpha, 127.5 rounded to 128, while the red stays at 255
  // because colours are weighted by alpha. The second pair has no weight at all, so its 9s vanish.
  expect([...reduced.data]).toEqual([255, 0, 0, 128, 0, 0, 0, 0]);
  const clear = { width: 8, height: 8, data: new Uint8Array(8 * 8 * 4) };
  const jpeg = await decode(await encodeJpeg(clear, 90), "image/jpeg");
  expect([...(jpeg?.data.subarray(0, 4) ?? [])]).toEqual([255, 255, 255, 255]);
});

test("the last sixteen results are kept", async () => {
  const bytes = Uint8Array.of(1);
  const fit = (name: number) => fitImageCached(`${name}`, bytes, "image/png", undefined, MB);
  const first = await fit(0);
  for (let name = 1; name < 16; name += 1) await fit(name);
  expect(await fit(0)).toBe(first);
  const second = await fit(1);
  // Asking for 0 and 1 again made them the newest, so the order is 2 to 15, 0, 1. Fifteen new
  // results push out 2 to 15 and then 0, and 1 just stays.
  for (let name = 16; name < 31; name += 1) await fit(name);
  expect(await fit(1)).toBe(second);
  expect(await fit(0)).not.toBe(first);
});

test("the oldest copies leave the overlay, and equal ones are one", async () => {
  // The cap of 100 bytes holds two copies of 50.
  const overlay = new BlobOverlay(async (name) => Buffer.from(`stored ${name}`), 100);
  const copy = (byte: number) => new Uint8Array(50).fill(byte);
  const [one, two] = [overlay.add(copy(1)), overlay.add(copy(2))];
  // Adding an equal copy counts its bytes once and makes it the newest, so the third copy pushes
  // out `two` instead.
  expect(overlay.add(copy(1))).toBe(one);
  overlay.add(copy(3));
  expect(await overlay.read(one)).toEqual(copy(1));
  expect(String(await overlay.read(two))).toBe(`stored ${two}`);
  const large = new Uint8Array(500);
  // A copy above the cap is still kept when it is the only one left.
  expect(await overlay.read(overlay.add(large))).toBe(large);
});
