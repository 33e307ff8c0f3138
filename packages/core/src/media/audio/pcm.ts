const USUAL_RATE = 24_000;

/** Whether a service's type means bare samples, which nothing can play without a header. */
export const isPcm = (mime: string | undefined): boolean =>
  /^audio\/(?:l16|pcm|raw|x-raw)/i.test(mime ?? "");

/** The samples of a second, from a type such as "audio/L16;rate=16000". */
export const pcmRate = (mime: string | undefined): number =>
  Number(/rate=(\d{1,6})/i.exec(mime ?? "")?.[1]) || USUAL_RATE;

/** Puts the header of a WAV file before the samples, which are those of one channel in 16 bits. */
export function pcmToWav(samples: Uint8Array, sampleRate: number): Uint8Array<ArrayBuffer> {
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
