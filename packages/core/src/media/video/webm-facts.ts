/*
 * Reads size, length, frame rate and sound out of a WebM clip's bytes without decoding any
 * picture. `NestedElements` does the walking and calls `readElement` to learn where an element's
 * content starts and ends; the lookups then go from segment to info and tracks by element type.
 * The number readers turn the stretches found into values and give 0 for what is missing or
 * unreadable, so a damaged clip yields blanks rather than an error.
 */
import { NestedElements, type Stretch } from "./nested-elements.ts";
import type { ClipFacts } from "./video-facts.ts";

/**
 * These ids keep the length bits of their first byte, since `readElement` compares whole ids: 0x18
 * begins with three zero bits, which makes this one four bytes long.
 */
const SEGMENT = 0x1853_8067;
const INFO = 0x1549_a966;
const TIMESTAMP_SCALE = 0x2a_d7b1;
const DURATION = 0x4489;
const TRACKS = 0x1654_ae6b;
const TRACK_ENTRY = 0xae;
const TRACK_TYPE = 0x83;
const DEFAULT_DURATION = 0x23_e383;
const VIDEO = 0xe0;
const PIXEL_WIDTH = 0xb0;
const PIXEL_HEIGHT = 0xba;

/** The scale that a file without one has, in nanoseconds. */
const USUAL_SCALE = 1_000_000;
const SECOND = 1_000_000_000;

export function webmFacts(data: Buffer): ClipFacts {
  const elements = new NestedElements((at, end) => readElement(data, at, end));
  const number = (outer: Stretch, ...path: number[]) =>
    readUnsigned(data, elements.last([outer], ...path));

  const segments = elements.find([{ start: 0, end: data.length }], SEGMENT);
  const info = elements.find(segments, INFO);
  // A scale of 0 is treated like a missing one, as it would make every clip 0 seconds long.
  const scale = readUnsigned(data, elements.last(info, TIMESTAMP_SCALE)) || USUAL_SCALE;
  const tracks = elements.find(segments, TRACKS, TRACK_ENTRY).map((track) => ({
    type: number(track, TRACK_TYPE),
    width: number(track, VIDEO, PIXEL_WIDTH),
    height: number(track, VIDEO, PIXEL_HEIGHT),
    frameTime: number(track, DEFAULT_DURATION),
  }));
  const videos = tracks.filter(({ type }) => type === 1);
  // Prefers a video track that tells its width, and falls back to the first one.
  const video = videos.find(({ width }) => width > 0) ?? videos[0];
  // The duration counts ticks of `scale` nanoseconds: 5000 ticks of 1,000,000 make 5 seconds. A
  // frame time of 40,000,000 makes 25 fps.
  return {
    width: video?.width ?? 0,
    height: video?.height ?? 0,
    audio: tracks.some(({ type }) => type === 2),
    seconds: (readFloat(data, elements.last(info, DURATION)) * scale) / SECOND,
    fps: video && SECOND / video.frameTime,
  };
}

function readElement(data: Buffer, at: number, end: number) {
  const idLength = vintLength(data, at);
  const sizeAt = at + idLength;
  const sizeLength = vintLength(data, sizeAt);
  const start = sizeAt + sizeLength;
  if (idLength === 0 || sizeLength === 0 || start > end) return undefined;
  // Copied because `subarray` shares its memory: clearing the length bits in place would change
  // the clip itself.
  const sizeBytes = Buffer.from(data.subarray(sizeAt, start));
  sizeBytes[0] = (sizeBytes[0] ?? 0) & (0xff >> sizeLength);
  // With eight size bytes, both this sum and the open mark below round to 2 ** 56, so the
  // comparison still holds.
  const size = bigEndian(sizeBytes);
  // Only ones: a stream whose length nobody knew when it began.
  const isOpen = size === 2 ** (7 * sizeLength) - 1;
  return {
    type: bigEndian(data.subarray(at, sizeAt)),
    start,
    end: isOpen ? end : Math.min(start + size, end),
  };
}

/** The zeros at the beginning of such a number tell how many bytes it has; 0 when it has no end. */
function vintLength(data: Buffer, at: number): number {
  const first = data[at];
  return first ? Math.clz32(first) - 23 : 0;
}

function readUnsigned(data: Buffer, element: Stretch | undefined): number {
  if (!element || element.end - element.start > 8) return 0;
  const value = bigEndian(data.subarray(element.start, element.end));
  return Number.isSafeInteger(value) ? value : 0;
}

function readFloat(data: Buffer, element: Stretch | undefined): number {
  if (!element) return 0;
  const { start, end } = element;
  if (end - start === 8) return data.readDoubleBE(start);
  return end - start === 4 ? data.readFloatBE(start) : 0;
}

/**
 * Multiplies instead of shifting, because shifts work on 32 bits and would garble longer numbers.
 */
const bigEndian = (bytes: Uint8Array) => bytes.reduce((value, byte) => value * 256 + byte, 0);
