const SAMPLES_PER_MS = 16;

/** For tests: sound of this loudness, as dictation gets it. Above 250 it is speech. */
export function madeSound(ms: number, loudness = 3000): Buffer {
  const sound = Buffer.alloc(ms * SAMPLES_PER_MS * 2);
  for (let at = 0; at < sound.length; at += 4) {
    sound.writeInt16LE(loudness, at);
    sound.writeInt16LE(-loudness, at + 2);
  }
  return sound;
}

export const madeQuiet = (ms: number) => madeSound(ms, 10);
