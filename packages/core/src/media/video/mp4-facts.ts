/*
 * Reads size, length, frame rate and sound from an MP4's boxes without decoding pictures. One
 * finder walks from the movie box to its header and tracks, and each track is read into plain
 * numbers from which the facts are chosen. Reads past the end of the data throw.
 */
import { NestedElements, type Stretch } from "./nested-elements.ts";
import type { ClipFacts } from "./video-facts.ts";

/** Fails on a header that is cut off. */
export function mp4Facts(data: Buffer): ClipFacts {
  // One finder serves all the searches, so they draw on the same limit of elements.
  const boxes = new NestedElements((at, end) => readBox(data, at, end));
  const movies = boxes.find([{ start: 0, end: data.length }], "moov");
  const header = boxes.last(movies, "mvhd");
  const tracks = boxes.find(movies, "trak").map((track) => readTrack(data, boxes, track));
  const videos = tracks.filter(({ kind }) => kind === "vide");
  // A track with a width is preferred, so a video track without a size doesn't hide a later one
  // that has it.
  const video = videos.find(({ width }) => width > 0) ?? videos[0];
  return {
    width: video?.width ?? 0,
    height: video?.height ?? 0,
    audio: tracks.some(({ kind }) => kind === "soun"),
    seconds: header && movieSeconds(data, header.start),
    fps: video && video.timescale / video.frameTime,
  };
}

function readBox(data: Buffer, at: number, end: number) {
  if (at + 8 > end) return undefined;
  const type = data.toString("latin1", at + 4, at + 8);
  let start = at + 8;
  let size = data.readUInt32BE(at);
  // Zero means that the box runs to the end of what surrounds it; one means that a 64-bit length
  // follows the type.
  if (size === 0) size = end - at;
  if (size === 1) {
    start += 8;
    if (start > end) return undefined;
    size = Number(data.readBigUInt64BE(at + 8));
  }
  const boxEnd = at + size;
  // A box shorter than its own header would keep the search from moving on.
  return boxEnd < start || boxEnd > end ? undefined : { type, start, end: boxEnd };
}

/** Later versions of a header have longer times, so everything behind them has moved. */
const isLong = (data: Buffer, start: number) => data.readUInt8(start) === 1;

/**
 * The length is in units of the timescale: 3000 at 600 a second is 5 seconds. All bits set means
 * unknown.
 */
function movieSeconds(data: Buffer, start: number): number | undefined {
  const long = isLong(data, start);
  const timescale = data.readUInt32BE(start + (long ? 20 : 12));
  const duration = long ? data.readBigUInt64BE(start + 24) : BigInt(data.readUInt32BE(start + 16));
  const unknown = long ? 0xffff_ffff_ffff_ffffn : 0xffff_ffffn;
  return duration === unknown ? undefined : Number(duration) / timescale;
}

function readTrack(data: Buffer, boxes: NestedElements<string>, track: Stretch) {
  const size = boxes.last([track], "tkhd");
  const media = boxes.find([track], "mdia");
  const handler = boxes.last(media, "hdlr");
  const time = boxes.last(media, "mdhd");
  const frames = boxes.last(media, "minf", "stbl", "stts");
  // The long form has 12 more bytes before the width.
  const sizeAt = size && size.start + (isLong(data, size.start) ? 88 : 76);
  // Sizes are fixed-point with 16 bits of fraction, so 20,971,520 is 320 pixels.
  const pixels = (at: number) => Math.round(data.readUInt32BE(at) / 65_536);
  return {
    kind: handler && data.toString("latin1", handler.start + 8, handler.start + 12),
    width: sizeAt ? pixels(sizeAt) : 0,
    height: sizeAt ? pixels(sizeAt + 4) : 0,
    timescale: time ? data.readUInt32BE(time.start + (isLong(data, time.start) ? 20 : 12)) : 0,
    frameTime:
      frames && data.readUInt32BE(frames.start + 4) > 0 ? data.readUInt32BE(frames.start + 12) : 0,
  };
}
