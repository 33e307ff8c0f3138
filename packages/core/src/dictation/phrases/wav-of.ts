/*
 * Puts a 44-byte header for one channel of 16-bit PCM before a copy of the samples.
 */
import { DICTATION_SAMPLE_RATE } from "@velmora/protocol/dictation";

const BYTES_PER_SAMPLE = 2;

/** The sound as a WAVE file. */
export function wavOf(pcm: Uint8Array): Buffer<ArrayBuffer> {
  const header = Buffer.alloc(44);
  header.write("RIFF", 0);
  // Counts what follows this field: 3200 bytes of sound give 3236, as 8 of the header's 44 bytes
  // are already past.
  header.writeUInt32LE(36 + pcm.length, 4);
  header.write("WAVEfmt ", 8);
  header.writeUInt32LE(16, 16);
  header.writeUInt16LE(1, 20);
  header.writeUInt16LE(1, 22);
  header.writeUInt32LE(DICTATION_SAMPLE_RATE, 24);
  header.writeUInt32LE(DICTATION_SAMPLE_RATE * BYTES_PER_SAMPLE, 28);
  header.writeUInt16LE(BYTES_PER_SAMPLE, 32);
  header.writeUInt16LE(8 * BYTES_PER_SAMPLE, 34);
  header.write("data", 36);
  header.writeUInt32LE(pcm.length, 40);
  return Buffer.concat([header, pcm]);
}
