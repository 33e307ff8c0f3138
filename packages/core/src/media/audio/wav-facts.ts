import type { SoundFacts } from "./audio-facts.ts";

const CHUNK_HEADER = 8;
/** Far more than stand before the sound. */
const MAX_CHUNKS = 10_000;
/** Written by a program that sends the sound while it is still being made. */
const UNKNOWN_LENGTHS: readonly number[] = [0, 0xffff_ffff];

export function wavFacts(data: Buffer): SoundFacts {
  let format: SoundFacts = {};
  let byteRate = 0;
  let at = 12;
  for (let chunk = 0; chunk < MAX_CHUNKS && at + CHUNK_HEADER <= data.length; chunk += 1) {
    const name = data.toString("latin1", at, at + 4);
    const size = data.readUInt32LE(at + 4);
    if (name === "data") {
      const left = data.length - at - CHUNK_HEADER;
      const length = UNKNOWN_LENGTHS.includes(size) ? left : Math.min(size, left);
      return byteRate > 0 ? { ...format, seconds: length / byteRate } : format;
    }
    if (name === "fmt " && at + 24 <= data.length) {
      format = { channels: data.readUInt16LE(at + 10), sampleRate: data.readUInt32LE(at + 12) };
      byteRate = data.readUInt32LE(at + 16);
    }
    at += CHUNK_HEADER + size + (size % 2);
  }
  return format;
}
