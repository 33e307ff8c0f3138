/** Small clips and sounds with real headers, and nothing to see or hear behind them. */

export interface ClipTracks {
  readonly seconds?: number;
  /** Pictures; those without a size are broken. */
  readonly video?: { readonly width: number; readonly height: number; readonly fps?: number };
  readonly sound?: boolean;
}

/**
 * Units per second in the movie header: a clip of 2 seconds is written as 1200.
 */
const TIMESCALE = 600;

export function mp4File({ seconds = 0, video, sound }: ClipTracks, brand = "isom"): Buffer {
  // Sizes are 16.16 fixed-point numbers, so a width of 640 is stored as 640 * 65,536. The frame
  // rate is the track's timescale divided by the length of a frame: 30 fps gives 30,000 / 1000.
  // Without fps the table of frame times says that it has no entries. A sound track takes the
  // default size of zero.
  const track = (kind: string, { width, height, fps = 0 } = { width: 0, height: 0 }) =>
    box(
      "trak",
      box("tkhd", Buffer.alloc(76), u32(width * 65_536, height * 65_536)),
      box(
        "mdia",
        box("mdhd", Buffer.alloc(12), u32(fps * 1000, 0)),
        box("hdlr", Buffer.alloc(8), Buffer.from(kind)),
        box("minf", box("stbl", box("stts", u32(0, fps && 1, 1, 1000)))),
      ),
    );
  // The media data comes before the header and is filled with the word "moov", so a reader that
  // searches for that word instead of walking from box to box lands in the wrong place.
  return Buffer.concat([
    box("ftyp", Buffer.from(brand), u32(0)),
    box("mdat", Buffer.alloc(100, "moov")),
    box(
      "moov",
      box("mvhd", Buffer.alloc(12), u32(TIMESCALE, seconds * TIMESCALE)),
      ...(sound ? [track("soun")] : []),
      ...(video ? [track("vide", video)] : []),
    ),
  ]);
}

export function webmFile({ seconds = 0, video, sound }: ClipTracks, docType = "webm"): Buffer {
  const { width = 0, height = 0, fps = 0 } = video ?? {};
  const duration = Buffer.alloc(8);
  // The duration is a float in milliseconds, the unit that WebM assumes when the file names no
  // other.
  duration.writeDoubleBE(seconds * 1000);
  const size = element("e0", element("b0", u32(width)), element("ba", u32(height)));
  // Nanoseconds per frame: 25 fps gives 40,000,000. Without fps the element is left out, as a
  // division by zero couldn't be written.
  const frameTime = fps ? element("23e383", u32(1_000_000_000 / fps)) : Buffer.alloc(0);
  return Buffer.concat([
    element("1a45dfa3", element("4282", Buffer.from(docType))),
    // As streams have it: nobody knew the length when it began.
    Buffer.from("1853806701ffffffffffffff", "hex"),
    element("1549a966", element("4489", duration)),
    element(
      "1654ae6b",
      ...(sound ? [element("ae", element("83", Buffer.from([2])))] : []),
      ...(video ? [element("ae", element("83", Buffer.from([1])), frameTime, size)] : []),
    ),
    element("1f43b675", Buffer.alloc(100, 0xae)),
  ]);
}

/** Silence in 16 bits. */
export function wavFile(seconds: number, sampleRate = 8000): Buffer {
  // The text lays out all 44 bytes of the header; the spaces are room for the numbers below, which
  // are little-endian.
  const header = Buffer.from(`RIFF    WAVEfmt ${" ".repeat(20)}data    `);
  const length = seconds * sampleRate * 2;
  // The RIFF size leaves out its own first 8 bytes. One second at 8000 Hz has 16,000 bytes of
  // sound, so this is 16,036.
  header.writeUInt32LE(36 + length, 4);
  header.writeUInt32LE(16, 16);
  // Two 16-bit fields in one write: format 1, which is PCM, and 1 channel.
  header.writeUInt32LE(0x1_0001, 20);
  header.writeUInt32LE(sampleRate, 24);
  header.writeUInt32LE(sampleRate * 2, 28);
  // Again two fields: 2 bytes per frame, then 16 bits per sample.
  header.writeUInt32LE(0x10_0002, 32);
  header.writeUInt32LE(length, 40);
  return Buffer.concat([header, Buffer.alloc(length)]);
}

/** One box of an MP4 file. */
export function box(type: string, ...contents: readonly Buffer[]): Buffer {
  const body = Buffer.concat(contents);
  // The size counts its own 4 bytes and the 4 of the type, so an empty box says 8.
  return Buffer.concat([u32(body.length + 8), Buffer.from(type), body]);
}

/** One element of a WebM file. */
export function element(id: string, ...contents: readonly Buffer[]): Buffer {
  const body = Buffer.concat(contents);
  const size = u32(0, body.length);
  // The leading 0x01 marks a size that is 8 bytes long. A body of 5 bytes gives 01 00 00 00 00 00
  // 00 05.
  size.writeUInt8(0x01, 0);
  return Buffer.concat([Buffer.from(id, "hex"), size, body]);
}

export function u32(...values: readonly number[]): Buffer {
  const bytes = Buffer.alloc(4 * values.length);
  // Rounding lets callers pass quotients such as 1,000,000,000 / 30. A value below 0 or above 32
  // bits throws.
  for (const [index, value] of values.entries()) bytes.writeUInt32BE(Math.round(value), index * 4);
  return bytes;
}
