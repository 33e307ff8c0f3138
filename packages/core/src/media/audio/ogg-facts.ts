import type { SoundFacts } from "./audio-facts.ts";

const PAGE_HEADER = 27;
/** No page is as long, so the last one begins within so many bytes of the end. */
const TAIL = 262_144;
/** Opus counts so, whatever it was made from. */
const OPUS_RATE = 48_000;

interface Identification extends SoundFacts {
  /** How many positions a second has. */
  readonly rate: number;
  /** Sound at the beginning that isn't played. */
  readonly skipped: number;
}

export function oggFacts(data: Buffer): SoundFacts {
  const { rate, skipped, ...facts } = identify(firstPacket(data));
  if (rate === 0) return facts;
  const tail = data.subarray(Math.max(0, data.length - TAIL));
  const page = tail.lastIndexOf("OggS", tail.length - PAGE_HEADER);
  const position = page < 0 ? 0 : Number(tail.readBigInt64LE(page + 6));
  return position > skipped ? { ...facts, seconds: (position - skipped) / rate } : facts;
}

/** Its beginning, with zeros where the file is cut off. */
function firstPacket(data: Buffer): Buffer {
  const packet = Buffer.alloc(16);
  data.copy(packet, 0, Math.min(data.length, PAGE_HEADER + (data[PAGE_HEADER - 1] ?? 0)));
  return packet;
}

function identify(packet: Buffer): Identification {
  if (packet.toString("latin1", 0, 8) === "OpusHead") {
    const sampleRate = packet.readUInt32LE(12) || OPUS_RATE;
    const skipped = packet.readUInt16LE(10);
    return { channels: packet.readUInt8(9), sampleRate, rate: OPUS_RATE, skipped };
  }
  if (packet.toString("latin1", 1, 7) === "vorbis") {
    const sampleRate = packet.readUInt32LE(12);
    return { channels: packet.readUInt8(11), sampleRate, rate: sampleRate, skipped: 0 };
  }
  return { rate: 0, skipped: 0 };
}
