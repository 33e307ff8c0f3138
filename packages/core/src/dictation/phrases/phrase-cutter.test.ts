/*
 * Checks where sound is cut, by the lengths of the recordings in milliseconds. Each case runs
 * through one cutter from first write to end, so the floor it learns from early sound affects what
 * counts as speech later.
 */
import { expect, test } from "vitest";
import { madeQuiet, madeSound } from "../made-sound.ts";
import { type Phrase, PhraseCutter, recordingOf } from "./phrase-cutter.ts";

/** Writes the sound in uneven pieces. Answers the recordings' lengths in ms. */
function cut(...sound: readonly Buffer[]): number[] {
  const phrases: Phrase[] = [];
  const cutter = new PhraseCutter({}, (phrase) => phrases.push(phrase));
  const all = Buffer.concat(sound);
  // A frame is 640 bytes, so pieces of 1000 leave a rest that the next write must complete.
  for (let at = 0; at < all.length; at += 1000) cutter.write(all.subarray(at, at + 1000));
  cutter.end();
  return phrases.map((phrase) => recordingOf(phrase).length / 32);
}

test("phrases end at pauses, and keep a little of the quiet around them", () => {
  const speech = madeSound(1000);
  // 300 + 1000 + 300 ms, then 300 + 1000, as no quiet follows the last speech.
  expect(cut(madeQuiet(2000), speech, madeQuiet(2000), speech)).toEqual([1600, 1300]);
  expect(cut(speech, madeQuiet(600), speech), "a short pause").toEqual([2600]);
  expect(cut(madeSound(100), madeQuiet(800)), "a cough").toEqual([]);
  expect(cut(madeSound(190), madeQuiet(10), madeSound(5)), "part of a frame").toEqual([205]);
});

test("long speech is cut where it is quietest", () => {
  const speech = [madeSound(23_500), madeSound(20, 900), madeSound(2480)];
  expect(cut(...speech)).toEqual([23_500, 2500]);
  // Without a quiet place the first of the last two seconds counts.
  expect(cut(madeSound(26_000))).toEqual([23_000, 3000]);
});

test("speech is what is clearly louder than the room", () => {
  const murmur = madeSound(1000, 500);
  expect(cut(madeQuiet(20_000), murmur)).toEqual([1300]);
  // The floor has risen to about 199, so speech must exceed three times that, and 500 doesn't.
  expect(cut(madeSound(20_000, 200), murmur)).toEqual([]);
});
