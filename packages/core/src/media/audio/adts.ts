import type { SoundFacts } from "./audio-facts.ts";
import { afterId3 } from "./id3.ts";

interface AdtsFrame {
  readonly length: number;
  readonly sampleRate: number;
  readonly channels: number;
  readonly samples: number;
}

const SAMPLE_RATES = [
  ...[96_000, 88_200, 64_000, 48_000, 44_100, 32_000, 24_000],
  ...[22_050, 16_000, 12_000, 11_025, 8_000, 7_350],
];
const HEADER = 7;
/** Of a day of sound. More would be empty ones, which only take time. */
const MAX_FRAMES = 4_000_000;

/** AAC without a container is a row of frames, each of which tells its length. */
export function adtsFrame(data: Buffer, at: number): AdtsFrame | undefined {
  if (at + HEADER > data.length || (data.readUInt16BE(at) & 0xfff6) !== 0xfff0) return undefined;
  const header = data.readUInt32BE(at + 2);
  const sampleRate = SAMPLE_RATES[(header >>> 26) & 15];
  const length = (header >>> 5) & 0x1fff;
  if (!sampleRate || length < HEADER) return undefined;
  const blocks = (data.readUInt8(at + 6) & 3) + 1;
  return { length, sampleRate, channels: (header >>> 22) & 7, samples: 1024 * blocks };
}

export function adtsFacts(data: Buffer): SoundFacts {
  let at = afterId3(data);
  const first = adtsFrame(data, at);
  if (!first) return {};
  const { sampleRate, channels } = first;
  let samples = 0;
  let frames = 0;
  for (let frame: AdtsFrame | undefined = first; frame; frame = adtsFrame(data, at)) {
    samples += frame.samples;
    at += frame.length;
    frames += 1;
    if (frames > MAX_FRAMES) return { sampleRate, channels };
  }
  return { seconds: samples / sampleRate, sampleRate, channels };
}
