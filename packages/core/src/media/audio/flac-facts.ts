import type { SoundFacts } from "./audio-facts.ts";

/** Of the description of the stream, which has to be the first block. */
export function flacFacts(data: Buffer): SoundFacts {
  const isStreamInfo = data.length >= 26 && (data.readUInt8(4) & 0x7f) === 0;
  if (!isStreamInfo) return {};
  const sampleRate = data.readUIntBE(18, 3) >>> 4;
  const channels = ((data.readUInt8(20) >>> 1) & 7) + 1;
  const samples = (data.readUInt8(21) & 15) * 2 ** 32 + data.readUInt32BE(22);
  if (sampleRate === 0) return { channels };
  return { channels, sampleRate, ...(samples > 0 && { seconds: samples / sampleRate }) };
}
