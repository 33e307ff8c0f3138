/*
 * Checks what is read from the headers of MP4 and WebM files, first from well-formed ones and then
 * from ones that lie, break off or never seem to end. Damaged files are put together by hand from
 * single boxes and elements. The expected answer for them is the type with zero sizes and no
 * sound, not an error.
 */
import { box, element, mp4File, u32, webmFile } from "@velmora/testkit/media-files";
import { expect, test } from "vitest";
import { checkVideo, sniffVideo, videoFacts } from "./video-facts.ts";

const video = { width: 320, height: 180, fps: 30 };
const nothing = { width: 0, height: 0, audio: false };

test("the headers of MP4 and WebM tell size, length, frame rate and sound", () => {
  const clip = { seconds: 5, video, sound: true };
  const facts = { width: 320, height: 180, fps: 30, seconds: 5, audio: true };
  expect(videoFacts(mp4File(clip))).toEqual({ mime: "video/mp4", ...facts });
  expect(videoFacts(webmFile(clip))).toEqual({ mime: "video/webm", ...facts });
  // Takes the rate and length out of the expected facts, since the files below are made without
  // them.
  const { fps, seconds, ...silent } = { ...facts, audio: false };
  const unknown = { video: { width: 320, height: 180 } };
  expect(videoFacts(mp4File(unknown))).toEqual({ mime: "video/mp4", ...silent });
  expect(videoFacts(webmFile(unknown))).toEqual({ mime: "video/webm", ...silent });
});

test("a file's own claims lead no reader astray", () => {
  const start = box("ftyp", Buffer.from("isom"), u32(0));
  // Twelve zero bytes stand before the timescale and the duration, which makes this the short form
  // of the header: 600 and 3000 would be 5 seconds.
  const header = (...time: number[]) => box("mvhd", Buffer.alloc(12), u32(...time));
  const mp4 = (...boxes: Buffer[]) => videoFacts(Buffer.concat([start, ...boxes]));
  const empty = { mime: "video/mp4", ...nothing };
  // Longer than the file, shorter than its own header, and of unknown length.
  expect(mp4(u32(900), Buffer.from("moov"), header(600, 3000))).toEqual(empty);
  // A length of 4 is less than the 8 bytes of the box's own header, so the search stops there and
  // doesn't reach the movie box behind it.
  expect(mp4(u32(4), Buffer.from("free"), box("moov", header(600, 3000)))).toEqual(empty);
  // All 32 bits set stand for an unknown duration, so no seconds are expected instead of millions.
  expect(mp4(box("moov", header(600, 0xffff_ffff)))).toEqual(empty);
  // Cut off in the middle of a track's header.
  const track = box("trak", box("tkhd", Buffer.alloc(20)));
  // The width would be at byte 76 of a header that has 20, so the read throws. The readable length
  // of 5 seconds is dropped with the rest.
  expect(mp4(box("moov", header(600, 3000), track))).toEqual(empty);

  const infinite = Buffer.alloc(8);
  infinite.writeDoubleBE(Number.POSITIVE_INFINITY);
  const webm = (...elements: Buffer[]) =>
    videoFacts(
      Buffer.concat([
        element("1a45dfa3", element("4282", Buffer.from("webm"))),
        element("18538067", ...elements),
      ]),
    );
  const size = element("e0", element("b0", Buffer.alloc(8, 0xff)));
  const tracks = element("1654ae6b", element("ae", element("83", Buffer.from([1])), size));
  const info = element("1549a966", element("4489", infinite));
  expect(webm(info, tracks)).toEqual({ mime: "video/webm", ...nothing });
});

test("a file of tiny boxes alone is given up", () => {
  const clip = mp4File({ seconds: 5 });
  // The fill repeats one empty box of 8 bytes 200,000 times, four times the limit on elements.
  const tiny = Buffer.alloc(8 * 200_000, box("free"));
  // The cut leaves at most 1,000 of the tiny boxes, well within the limit.
  expect(videoFacts(Buffer.concat([clip, tiny]).subarray(0, 8_000)).seconds).toBe(5);
  // The first 16 bytes stay in front so that the type is still recognised; the limit is then used
  // up before the search gets to the movie's headers.
  const behind = Buffer.concat([clip.subarray(0, 16), tiny, clip.subarray(16)]);
  expect(videoFacts(behind)).toEqual({ mime: "video/mp4", ...nothing });
});

test.each([
  ["an MP4", mp4File({}), "video/mp4"],
  ["a picture in the same format", mp4File({}, "heic"), undefined],
  ["a WebM", webmFile({}), "video/webm"],
  ["another Matroska file", webmFile({}, "matroska"), undefined],
  ["a text", Buffer.from("<html>"), undefined],
])("%s", (_, bytes, mime) => {
  expect(sniffVideo(bytes)).toBe(mime);
  if (mime) expect(checkVideo(bytes)).toBe(mime);
  else expect(() => checkVideo(bytes)).toThrow("What came back isn't an MP4 or WebM video.");
});

test("a clip is neither empty nor endless", () => {
  expect(() => checkVideo(Buffer.alloc(0))).toThrow("The video came back empty.");
  // One byte over the limit, so a file of exactly 512 MB would pass this check.
  const endless = new Uint8Array(512 * 1_048_576 + 1);
  expect(() => checkVideo(endless)).toThrow("The video is larger than 512 MB.");
});
