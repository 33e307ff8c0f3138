import type { SoundFacts } from "./audio-facts.ts";
import { afterId3 } from "./id3.ts";

interface Mp3Frame {
  readonly isMpeg1: boolean;
  readonly sampleRate: number;
  readonly kbps: number;
  readonly channels: number;
  readonly samples: number;
}

/** By the version that a frame names; one of them doesn't exist. */
const SAMPLE_RATES = [
  [11_025, 12_000, 8_000],
  undefined,
  [22_050, 24_000, 16_000],
  [44_100, 48_000, 32_000],
] as const;
const MPEG_1 = 3;
const LAYER_3 = 1;

/** The first stands for any other rate, whose frames can't be measured. */
const KBPS_MPEG_1 = [0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320];
const KBPS_MPEG_2 = [0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160];

/** An MP3 has no header of its own, only one before each piece of sound. */
export function mp3Frame(data: Buffer, at: number): Mp3Frame | undefined {
  if (at + 4 > data.length) return undefined;
  const header = data.readUInt32BE(at);
  const version = (header >>> 19) & 3;
  const isMpeg1 = version === MPEG_1;
  const sampleRate = SAMPLE_RATES[version]?.[(header >>> 10) & 3];
  const kbps = (isMpeg1 ? KBPS_MPEG_1 : KBPS_MPEG_2)[(header >>> 12) & 15];
  const isLayer3 = header >>> 21 === 0x7ff && ((header >>> 17) & 3) === LAYER_3;
  if (!isLayer3 || !sampleRate || !kbps) return undefined;
  const channels = ((header >>> 6) & 3) === 3 ? 1 : 2;
  return { isMpeg1, sampleRate, kbps, channels, samples: isMpeg1 ? 1152 : 576 };
}

export function mp3Facts(data: Buffer): SoundFacts {
  const start = afterId3(data);
  const frame = mp3Frame(data, start);
  if (!frame) return {};
  const { sampleRate, channels, samples, kbps } = frame;
  const frames = frameCount(data, start, frame);
  const seconds = frames
    ? (frames * samples) / sampleRate
    : ((soundEnd(data) - start) * 8) / (kbps * 1000);
  return { seconds, sampleRate, channels };
}

/** Encoders that change the bit rate leave the number of frames in the first one. */
function frameCount(data: Buffer, start: number, { isMpeg1, channels }: Mp3Frame): number {
  const sideInformation = isMpeg1 ? [17, 32] : [9, 17];
  const xing = start + 4 + (sideInformation[channels - 1] ?? 0);
  if (/^(?:Xing|Info)$/.test(data.toString("latin1", xing, xing + 4)) && xing + 12 <= data.length) {
    const hasFrames = (data.readUInt32BE(xing + 4) & 1) === 1;
    if (hasFrames) return data.readUInt32BE(xing + 8);
  }
  const hasVbri = data.toString("latin1", start + 36, start + 40) === "VBRI";
  return hasVbri && start + 54 <= data.length ? data.readUInt32BE(start + 50) : 0;
}

/** Where the sound ends: a tag of the old kind has the last 128 bytes. */
function soundEnd(data: Buffer): number {
  const tag = data.length - 128;
  return tag >= 0 && data.toString("latin1", tag, tag + 3) === "TAG" ? tag : data.length;
}
