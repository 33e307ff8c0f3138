/*
 * Tells the type of a sound from its bytes, not from a name or a declared type. sniffAudio tries
 * fixed signatures first, then lets sniffVideo look for a container, whose track marks decide
 * whether it holds sound alone, and last reads a frame header behind a possible ID3 tag. The frame
 * comes last because its few bits are the weakest sign. AudioMime is taken from the keys of
 * AUDIO_NAMES, so a type added there doesn't compile until it has extensions too.
 */
import { sniffVideo } from "./sniff-video.ts";

export type AudioMime = keyof typeof AUDIO_NAMES;

export const AUDIO_NAMES = {
  "audio/mpeg": "an MP3",
  "audio/wav": "a WAV",
  "audio/ogg": "an Ogg",
  "audio/flac": "a FLAC",
  "audio/mp4": "an M4A",
  "audio/aac": "an AAC",
  "audio/webm": "a WebM",
} as const;

/** The first is the one that files get. */
export const AUDIO_EXTENSIONS: Readonly<Record<AudioMime, readonly [string, ...string[]]>> = {
  "audio/mpeg": ["mp3"],
  "audio/wav": ["wav"],
  "audio/ogg": ["ogg", "opus", "oga"],
  "audio/flac": ["flac"],
  "audio/mp4": ["m4a", "mp4"],
  "audio/aac": ["aac"],
  "audio/webm": ["webm", "weba"],
};

/** Zeros that may stand behind an ID3 tag. */
const MAX_PADDING = 65_536;

export function sniffAudio(bytes: Uint8Array): AudioMime | undefined {
  // A view of the same memory, not a copy. The offset and length are needed where bytes is itself
  // a part of a larger buffer.
  const data = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
  const start = data.toString("latin1", 0, 12);
  if (start.startsWith("RIFF") && start.endsWith("WAVE")) return "audio/wav";
  if (start.startsWith("OggS")) return "audio/ogg";
  if (start.startsWith("fLaC")) return "audio/flac";
  const container = sniffVideo(bytes);
  if (container === "video/mp4") {
    // A brand for sound settles it at once; a general one such as isom says nothing, so the tracks
    // are searched.
    const isSound = /M4A |M4B |F4A |F4B /.test(start) || hasOnlySound(data, MP4_TRACKS);
    return isSound ? "audio/mp4" : undefined;
  }
  if (container) return hasOnlySound(data, WEBM_TRACKS) ? "audio/webm" : undefined;
  return frameType(data.subarray(afterId3(data)));
}

interface TrackMarks {
  readonly sound: readonly string[];
  readonly picture: readonly string[];
}

/** The media header that each kind of track has. */
const MP4_TRACKS: TrackMarks = { sound: ["smhd"], picture: ["vmhd"] };
const WEBM_TRACKS: TrackMarks = {
  sound: ["A_OPUS", "A_VORBIS"],
  picture: ["V_VP8", "V_VP9", "V_AV1"],
};

/**
 * Looks for the marks as plain text anywhere in the data, without reading the container's
 * structure. Data cut off before the marks therefore gives false, as does data with neither kind.
 */
const hasOnlySound = (data: Buffer, { sound, picture }: TrackMarks) =>
  sound.some((mark) => data.includes(mark)) && !picture.some((mark) => data.includes(mark));

function afterId3(data: Buffer): number {
  if (data.length < 10 || !data.subarray(0, 3).equals(Buffer.from("ID3"))) return 0;
  // Each byte of the size carries seven bits, so 0, 0, 2, 1 means 2 × 128 + 1 = 257.
  const size = data.subarray(6, 10).reduce((sum, byte) => sum * 128 + (byte & 127), 0);
  const hasFooter = ((data[5] ?? 0) & 0x10) !== 0;
  // The size counts neither the header nor the footer, which have ten bytes each. A size that
  // points past the data skips the loop, and the caller's subarray is then empty.
  let at = 10 + size + (hasFooter ? 10 : 0);
  const end = Math.min(data.length, at + MAX_PADDING);
  while (at < end && data[at] === 0) at += 1;
  return at;
}

/** MP3 and AAC have no header of the file, only one before each piece of sound. */
function frameType(data: Buffer): AudioMime | undefined {
  const [sync = 0, kind = 0, rates = 0] = data;
  if (data.length < 4 || sync !== 0xff) return undefined;
  const version = (kind >> 3) & 3;
  const layer = (kind >> 1) & 3;
  const bitRate = rates >> 4;
  // Layer III is written as 1 in its two bits. Version 1, bit rate 15 and sampling rate 3 aren't
  // valid, and refusing them keeps many chance bytes after 0xff from passing. For 0xff 0xfb 0x90
  // the version is 3, the layer 1, the bit rate 9 and the sampling rate 0, so it's an MP3.
  const isMp3 =
    kind >= 0xe0 &&
    version !== 1 &&
    layer === 1 &&
    bitRate !== 0 &&
    bitRate !== 15 &&
    ((rates >> 2) & 3) !== 3;
  if (isMp3) return "audio/mpeg";
  return isAdts(data) ? "audio/aac" : undefined;
}

function isAdts(data: Buffer): boolean {
  // The mask leaves out the bits for the MPEG version and the checksum, so both 0xfff1 and 0xfff9
  // pass, while the layer bits have to be zero.
  if (data.length < 7 || (data.readUInt16BE(0) & 0xfff6) !== 0xfff0) return false;
  // Thirteen bits spread over bytes 3 to 5: 0x80 0x02 0x1f gives 16. The length includes the
  // header, so less than 7 can't be a frame.
  const frameLength = (data.readUIntBE(3, 3) >> 5) & 0x1fff;
  return ((data.readUInt8(2) >> 2) & 15) <= 12 && frameLength >= 7;
}
