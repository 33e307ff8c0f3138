import { wavFile } from "@velmora/testkit/media-files";

const RATE = 8000;
const HEADER = 44;
const notes = [262, 330, 392, 523, 392, 330, 294, 349, 440, 587, 440, 349];

/** A sound with something to hear and a waveform to see: half a second for each note. */
export function playedTune(seconds = 6): Uint8Array<ArrayBuffer> {
  const file = wavFile(seconds, RATE);
  for (let at = 0; at < seconds * RATE; at++) {
    const time = at / RATE;
    const within = time % 0.5;
    const pitch = notes[Math.floor(time * 2) % notes.length] ?? 262;
    const loudness = Math.exp(-within * 5) * (0.5 + 0.5 * Math.sin((time / seconds) * Math.PI));
    const value = Math.sin(2 * Math.PI * pitch * time) * loudness * 24_000;
    file.writeInt16LE(Math.round(value), HEADER + at * 2);
  }
  return new Uint8Array(file);
}
