/*
 * Recognises a sound by its leading bytes and reads its length, sample rate and channels with the
 * reader for that type. `sniffAudio` decides the type for both `checkAudio`, which guards what may
 * be kept, and `audioFacts`, which picks its reader by it. MP4 and WebM go through the video code,
 * since they may hold pictures too.
 */
import { sniffVideo, videoFacts } from "../video/video-facts.ts";
import { adtsFacts, adtsFrame } from "./adts.ts";
import type { AudioMime } from "./audio-types.ts";
import { flacFacts } from "./flac-facts.ts";
import { afterId3 } from "./id3.ts";
import { mp3Facts, mp3Frame } from "./mp3.ts";
import { oggFacts } from "./ogg-facts.ts";
import { wavFacts } from "./wav-facts.ts";

export interface AudioFacts extends SoundFacts {
  readonly mime: AudioMime;
}

/** What headers tell; what they don't is absent. */
export interface SoundFacts {
  readonly seconds?: number;
  readonly sampleRate?: number;
  readonly channels?: number;
}

const MAX_MB = 256;
const SOUND_BRANDS: readonly string[] = ["M4A ", "M4B ", "F4A ", "F4B "];

/** What a sound's first bytes tell. A clip with pictures is none. */
export function sniffAudio(bytes: Uint8Array): AudioMime | undefined {
  const data = asBuffer(bytes);
  const start = data.toString("latin1", 0, 12);
  if (start.startsWith("RIFF") && start.endsWith("WAVE")) return "audio/wav";
  if (start.startsWith("OggS")) return "audio/ogg";
  if (start.startsWith("fLaC")) return "audio/flac";
  const container = sniffVideo(bytes);
  if (container) {
    const mime = container === "video/mp4" ? "audio/mp4" : "audio/webm";
    // The brand follows the size and "ftyp", at byte 8. It settles the matter before any track is
    // looked at.
    if (mime === "audio/mp4" && SOUND_BRANDS.includes(start.slice(8))) return mime;
    const { width, audio } = videoFacts(bytes);
    // A width of 0 means that no pictures were found.
    return audio && width === 0 ? mime : undefined;
  }
  // These two have only a short frame mark and may follow a tag, so they are tried after the
  // formats with a clear signature.
  const first = afterId3(data);
  if (mp3Frame(data, first)) return "audio/mpeg";
  return adtsFrame(data, first) && "audio/aac";
}

/** The type of a sound that may be kept. Fails with a sentence about any other file. */
export function checkAudio(bytes: Uint8Array): AudioMime {
  if (bytes.length === 0) throw new Error("The sound came back empty.");
  if (bytes.length > MAX_MB * 1_048_576) {
    throw new Error(`The sound is larger than ${MAX_MB} MB.`);
  }
  const mime = sniffAudio(bytes);
  if (mime) return mime;
  throw new Error(
    "What came back isn't a sound file Velmora knows (MP3, WAV, Ogg, FLAC, AAC, M4A or WebM).",
  );
}

/** Reads the headers alone. Those of a damaged file tell nothing. */
export function audioFacts(bytes: Uint8Array): AudioFacts {
  const mime = sniffAudio(bytes);
  if (!mime) throw new Error("That isn't a sound file Velmora knows.");
  try {
    return { mime, ...READERS[mime](asBuffer(bytes)) };
  } catch {
    // Reading past the end of a `Buffer` throws; the type is still known by then.
    return { mime };
  }
}

const inContainer = (data: Buffer): SoundFacts => {
  const { seconds } = videoFacts(data);
  return seconds === undefined ? {} : { seconds };
};

const READERS: Readonly<Record<AudioMime, (data: Buffer) => SoundFacts>> = {
  "audio/mpeg": mp3Facts,
  "audio/wav": wavFacts,
  "audio/ogg": oggFacts,
  "audio/flac": flacFacts,
  "audio/mp4": inContainer,
  "audio/aac": adtsFacts,
  "audio/webm": inContainer,
};

/**
 * A view of the same memory, not a copy. The offset matters when the array begins inside a larger
 * buffer.
 */
const asBuffer = ({ buffer, byteOffset, length }: Uint8Array) =>
  Buffer.from(buffer, byteOffset, length);
