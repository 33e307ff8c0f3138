/*
 * Checks how `fitAudio` turns loose wishes into what a model takes: the job that comes out, the
 * note that tells of a change, and the wishes that are refused. A few small models with different
 * abilities are shared by all the cases. Two tables pair a model and a wish with the expected
 * result, and a last test covers the admin's defaults, the seed and the negative prompt.
 */
import type { AudioCapabilities, ImageCapabilities } from "@velmora/protocol/images";
import { expect, test } from "vitest";
import { HOSTED_DEFAULTS } from "../catalog/capability-table.ts";
import { type AudioAsk, fitAudio } from "./fit-audio.ts";

/**
 * `output` and `audio` come last, so `others` can't replace them. They are needed because
 * `HOSTED_DEFAULTS` alone describes a model for pictures, as the last refusal shows.
 */
const able = (
  audio: AudioCapabilities,
  others: Partial<ImageCapabilities> = {},
): ImageCapabilities => ({ ...HOSTED_DEFAULTS, ...others, output: "audio", audio });

const aria = { id: "v1", name: "Aria - warm" };
/**
 * "nova" is the id of Bella and also the name of `v3`. A wish for it fits both, and the cases
 * expect the id to win.
 */
const voices = [aria, { id: "nova", name: "Bella (bright)" }, { id: "v3", name: "Nova" }];
/**
 * Abilities that aren't set here, such as directions and speed, count as missing, which is what
 * brings out the notes.
 */
const speaker = able({ kinds: ["speech"], voices, languages: ["de", "en"] });
/**
 * The limit of 10 is met exactly by "0123456789" and passed by one character in the refusals.
 */
const duo = able({ kinds: ["speech"], voices, maxSpeakers: 2, maxChars: 10, speed: true });
const anyVoice = able({ kinds: ["speech"], defaultVoice: "sol", direction: true });
const singer = able({ kinds: ["music"], lyrics: true, vocals: "optional" });
const band = able({ kinds: ["music", "sound"], vocals: "none" }, { seed: false });
const effects = able({ kinds: ["sound"], durations: { kind: "range", min: 1, max: 22 } });

const speech = (ask: Omit<AudioAsk, "kind">): AudioAsk => ({ kind: "speech", ...ask });
const music = (ask: Omit<AudioAsk, "kind">): AudioAsk => ({ kind: "music", ...ask });
const sound = (ask: Omit<AudioAsk, "kind">): AudioAsk => ({ kind: "sound", ...ask });
/**
 * The spaces around Ann have to be trimmed, and Zed is no listed voice, so the fit should equal
 * `both`.
 */
const two = [
  { name: " Ann ", voice: "nova" },
  { name: "Bob", voice: "Zed" },
];
const both = [
  { name: "Ann", voice: "nova" },
  { name: "Bob", voice: "v1" },
];
/**
 * The fit may leave these keys out, and `toMatchObject` tells a missing key from an undefined one,
 * so they are filled in before comparing.
 */
const absent = { voice: undefined, seconds: undefined, lyrics: undefined };
/**
 * A speaker with a blank name is dropped, so a pair with this one is read as a single voice.
 */
const nobody = { name: " ", voice: "v3" };

// A row without a note expects no notes at all; a row with one expects exactly one sentence that
// contains it.
test.each<[ImageCapabilities, AudioAsk, job: object, note?: string]>([
  [speaker, speech({ voice: "ARIA " }), { voice: "v1" }],
  [speaker, speech({ voice: "nova" }), { voice: "nova" }],
  [speaker, speech({ voice: "Zed" }), { voice: "v1" }, `no voice "Zed", so it's Aria - warm.`],
  [anyVoice, speech({ voice: "Zed" }), { voice: "Zed" }],
  [anyVoice, speech({ direction: " softly " }), { voice: "sol", direction: "softly" }],
  [speaker, speech({ direction: "softly" }), { direction: undefined }, "takes no directions"],
  [speaker, speech({ speed: 1 }), { speed: undefined }],
  [speaker, speech({ speed: 2 }), { speed: undefined }, "speaking rate is fixed"],
  [duo, speech({ speed: 9, text: "0123456789" }), { speed: 2 }],
  [duo, speech({ speakers: two }), { speakers: both }, `"Zed", so Bob speaks in Aria - warm.`],
  [speaker, speech({ speakers: [{ name: "A", voice: "v3" }, nobody] }), { voice: "v3" }],
  [speaker, speech({ seconds: 4 }), { seconds: undefined }, "as long as its words"],
  [speaker, speech({ language: "German" }), { language: undefined }, "doesn't list German"],
  [speaker, speech({ language: "EN" }), { language: "EN" }],
  [singer, music({ instrumental: true, lyrics: "la" }), { instrumental: true, lyrics: undefined }],
  [singer, music({ lyrics: " la " }), { lyrics: "la" }],
  [band, music({ lyrics: "la" }), { lyrics: undefined }, "makes instrumentals only"],
  [band, music({ seconds: 4 }), { seconds: undefined }, "decides how long it is"],
  [band, music({ voice: "sol" }), { voice: undefined }, "Music has no voice to choose"],
  [band, sound({ lyrics: "la" }), { lyrics: undefined }, "Sound effects have no words"],
  [effects, sound({ seconds: 7 }), { seconds: 7 }],
  [effects, sound({ seconds: 40 }), { seconds: 22 }, "makes 1 to 22 seconds, so it's 22 seconds."],
])("a wish for a sound: %#", (capabilities, ask, job, note) => {
  const fit = fitAudio(capabilities, ask);
  expect({ ...absent, ...fit.job }).toMatchObject({ kind: ask.kind, ...job });
  expect(fit.notes).toEqual(note ? [expect.stringContaining(note)] : []);
});

// Each refusal is a part of the message, since `toThrow` looks for a string inside it.
test.each<[ImageCapabilities, AudioAsk, refusal: string]>([
  [speaker, music({}), "This model makes speech, not music."],
  [band, speech({}), "This model makes music and sound effects, not speech."],
  [duo, speech({ text: "0123456789!" }), "is 11 characters, and this model reads at most 10 at"],
  [speaker, speech({ speakers: two }), "This model speaks in one voice at a time."],
  [duo, speech({ speakers: [...two, ...both] }), "at most 2 speakers in one call."],
  [HOSTED_DEFAULTS, speech({}), "That model makes pictures, not sound."],
])("a wish that nothing is near to: %#", (capabilities, ask, refusal) => {
  expect(() => fitAudio(capabilities, ask)).toThrow(refusal);
});

test("an admin's voice and length go before the model's", () => {
  // No voice is asked for, so the admin's "bella" is used: it's found by name and sent as the id
  // "nova".
  expect(fitAudio(speaker, speech({}), { voice: "bella" })).toMatchObject({
    ...{ job: { voice: "nova" }, voiceName: "Bella (bright)" },
  });
  // The admin's 30 seconds are held to the model's range as well, which ends at 22.
  expect(fitAudio(effects, sound({}), { seconds: 30 }).job.seconds).toBe(22);
  const wishes = { seed: 1, negativePrompt: " hum " };
  // The order counts here: the note on the seed comes before the one on the negative prompt.
  expect(fitAudio(band, music(wishes)).notes).toEqual([
    "This model can't repeat a result, so the seed was left out.",
    "This model takes no negative prompt, so it was left out.",
  ]);
  const careful = able({ kinds: ["music"] }, { seed: true, negativePrompt: true });
  expect(fitAudio(careful, music(wishes))).toMatchObject({ seed: 1, negativePrompt: "hum" });
});
