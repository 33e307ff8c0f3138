/** A sound that anything can play, from samples of 16 bits in one channel. */
export function wavOf(samples: Uint8Array, sampleRate: number): Buffer<ArrayBuffer> {
  const wav = Buffer.from(new ArrayBuffer(44 + samples.length));
  wav.write("RIFF", 0);
  wav.writeUInt32LE(36 + samples.length, 4);
  wav.write("WAVEfmt ", 8);
  wav.writeUInt32LE(16, 16);
  wav.writeUInt16LE(1, 20);
  wav.writeUInt16LE(1, 22);
  wav.writeUInt32LE(sampleRate, 24);
  wav.writeUInt32LE(sampleRate * 2, 28);
  wav.writeUInt16LE(2, 32);
  wav.writeUInt16LE(16, 34);
  wav.write("data", 36);
  wav.writeUInt32LE(samples.length, 40);
  wav.set(samples, 44);
  return wav;
}
