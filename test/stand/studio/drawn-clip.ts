/*
 * Makes a short WebM film without a video encoder. One still from `drawnScene` is rendered wider
 * than the film, a window slides across it, and each crop is saved as a lossy WebP, whose payload
 * `vp8Of` lifts out as a video frame. The container is then put together by hand with `element`.
 */
import { element, u32 } from "@velmora/testkit/media-files";
import sharp from "sharp";
import { drawnScene } from "./drawn-scene.ts";

const FPS = 10;

/** A clip that browsers play: the harbour, with the camera moving over it. */
export async function drawnClip(
  text: string,
  { width = 640, height = 360, seconds = 4 } = {},
): Promise<Uint8Array<ArrayBuffer>> {
  const count = FPS * seconds;
  const wide = await sharp(Buffer.from(drawnScene(text, width * 1.5, height)))
    .png()
    .toBuffer();
  const frames = await Promise.all(
    Array.from({ length: count }, (_, at) => {
      // The still is half a width wider than the film, and `at / count` stays below 1, so the crop
      // can't leave it: of 40 frames the last starts at 312, and 312 + 640 is within 960.
      const left = Math.round((at / count) * width * 0.5);
      return sharp(wide).extract({ left, top: 0, width, height }).webp({ quality: 60 }).toBuffer();
    }),
  );
  const blocks = frames.map((frame, at) => {
    const time = Buffer.alloc(2);
    // Block times are signed 16-bit milliseconds in a single cluster, so a frame later than 32,767
    // ms makes this write throw.
    time.writeInt16BE((at * 1000) / FPS);
    return element("a3", Buffer.from([0x81]), time, Buffer.from([0x80]), vp8Of(frame));
  });
  const duration = Buffer.alloc(8);
  duration.writeDoubleBE(seconds * 1000);
  const video = element("e0", element("b0", u32(width)), element("ba", u32(height)));
  const track = element(
    "ae",
    element("d7", Buffer.from([1])),
    element("73c5", Buffer.from([1])),
    element("83", Buffer.from([1])),
    element("86", Buffer.from("V_VP8")),
    element("23e383", u32(1_000_000_000 / FPS)),
    video,
  );
  const file = Buffer.concat([
    element("1a45dfa3", element("4282", Buffer.from("webm"))),
    element(
      "18538067",
      element("1549a966", element("2ad7b1", u32(1_000_000)), element("4489", duration)),
      element("1654ae6b", track),
      element("1f43b675", element("e7", Buffer.from([0])), ...blocks),
    ),
  ]);
  return new Uint8Array(file);
}

/** A lossy WebP picture holds one key frame of such a clip. */
function vp8Of(webp: Buffer): Buffer {
  // The trailing space selects the lossy chunk. Four bytes of name and four of little-endian
  // length come before its data.
  const at = webp.indexOf("VP8 ");
  return webp.subarray(at + 8, at + 8 + webp.readUInt32LE(at + 4));
}
