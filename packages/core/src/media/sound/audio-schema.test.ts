/*
 * Checks how the schema of a model's input becomes kinds of sound, capabilities and the body of a
 * request, and how the sound's address is found in the answer. The helpers start from bare
 * properties: schemaOf reads them, and capabilitiesOf and bodyOf carry the result one step
 * further. The tables put what goes in beside what has to come out.
 */
import type { AudioKind } from "@velmora/protocol/images";
import { expect, test } from "vitest";
import { madeRequest } from "../made-media.ts";
import type { AudioJob, ImageRequest } from "../media-adapter.ts";
import {
  audioBody,
  audioCapabilities,
  audioKinds,
  EMPTY_AUDIO_SCHEMA,
  readAudioInputs,
  soundUrl,
} from "./audio-schema.ts";

const schemaOf = (properties: object, required: readonly string[] = []) =>
  readAudioInputs({ properties, required }, {}) ?? EMPTY_AUDIO_SCHEMA;

const capabilitiesOf = (properties: object, kind: AudioKind = "music") =>
  audioCapabilities(schemaOf(properties), [kind], "fal-audio").audio;

/**
 * Names each property as required, and the reader further down shows the effect: steps is sent
 * with its default although the job says nothing of it.
 */
const bodyOf = (properties: object, audio: AudioJob, more: Partial<ImageRequest> = {}) =>
  audioBody(schemaOf(properties, Object.keys(properties)), madeRequest({ audio, ...more }));

/**
 * The rows set the signs against each other. A voice makes a prompt spoken, text alone is speech
 * even under a name with music in it, and text beside a prompt isn't. The category text-to-audio
 * outweighs a voice, and music and sound are both left where neither the fields nor the id tell
 * more.
 */
const kinds: readonly (readonly [
  properties: object,
  id: string,
  category: string | undefined,
  kinds: string,
])[] = [
  [{ prompt: {}, voice: {} }, "acme/reader", undefined, "speech"],
  [{ prompt: {} }, "acme/reader", "text-to-speech", "speech"],
  [{ text: {} }, "acme/music", undefined, "speech"],
  [{ text: {}, prompt: {} }, "acme/tts-x", undefined, "music sound"],
  [{ text: {}, voice: {} }, "fal-ai/stable-audio", "text-to-audio", "music sound"],
  [{ prompt: {}, lyrics: {} }, "acme/x", undefined, "music"],
  [{ prompt: {} }, "acme/Song-gen", undefined, "music"],
  [{ prompt: {} }, "acme/foley", undefined, "sound"],
];

test.each(kinds)(
  "a model that takes %j and is called %s (%s)",
  (properties, id, category, made) => {
    // Joined into one string, so the order of the kinds counts too.
    expect(audioKinds(schemaOf(properties), { id, category }).join(" ")).toBe(made);
  },
);

/**
 * Each row has the field, the lengths read from it, the default for music and what 12.5 seconds
 * are sent as. Strings in the list make the value a string, and an integer field rounds it to 13.
 * The default is 20 in the third row because the usual 30 would be over the maximum.
 */
const lengths: readonly (readonly [
  field: object,
  durations: object,
  usual: number,
  sent: unknown,
])[] = [
  [{ enum: ["10", "30", "5"] }, { kind: "list", seconds: [5, 10, 30] }, 30, "12.5"],
  [
    { type: "integer", minimum: 0, maximum: 47 },
    { kind: "range", min: 0.5, max: 47, step: 1 },
    30,
    13,
  ],
  [{ type: "number", minimum: 1, maximum: 20 }, { kind: "range", min: 1, max: 20 }, 20, 12.5],
  [{ type: "string", default: "8" }, { kind: "range", min: 1, max: 600 }, 8, "12.5"],
  // Some models choose the length themselves where it is negative.
  [{ type: "number", default: -1 }, { kind: "range", min: 1, max: 600 }, 30, 12.5],
];

test.each(lengths)("a length of %j", (duration, durations, defaultSeconds, sent) => {
  expect(capabilitiesOf({ duration })).toMatchObject({ durations, defaultSeconds });
  // With speech as the only kind, lengthsOf returns before it works out a default.
  expect(capabilitiesOf({ duration }, "speech")).not.toHaveProperty("defaultSeconds");
  expect(bodyOf({ duration }, { kind: "music", seconds: 12.5 })).toMatchObject({ duration: sent });
});

// The ending _ms alone tells the unit. Limits and default are divided by 1000 on the way in, and
// 12.5 seconds are multiplied to 12,500 on the way out.
test("a length in milliseconds", () => {
  const duration_ms = { type: "integer", minimum: 1000, maximum: 30_000, default: 10_000 };
  expect(capabilitiesOf({ duration_ms })).toMatchObject({
    durations: { kind: "range", min: 1, max: 30 },
    defaultSeconds: 10,
  });
  const body = bodyOf({ duration_ms }, { kind: "music", seconds: 12.5 });
  expect(body).toMatchObject({ duration_ms: 12_500 });
});

test("a model's voices", () => {
  const names = [
    { id: "alice", name: "alice" },
    { id: "bob", name: "bob" },
  ];
  // The blank entry is dropped, and carol, who isn't in the list, gives way to the first voice.
  expect(
    capabilitiesOf({ voice: { enum: ["alice", " ", "bob"], default: "carol" } }, "speech"),
  ).toMatchObject({ voices: names, defaultVoice: "alice" });
  // Without a list there is nothing to hold the default against, so carol stays.
  const free = capabilitiesOf({ voice: { type: "string", default: "carol" } }, "speech");
  expect(free?.defaultVoice).toBe("carol");
  expect(free?.voices).toBeUndefined();
});

test("each value goes under the model's own name", () => {
  // Two fields for a format: output_format is looked for first, so format stays unset, and of its
  // values the first that begins with mp3 in either case is taken. A default of null, as for mode,
  // isn't sent.
  const reader = {
    ...{ gen_text: {}, speaker: {}, style: {}, speaking_rate: {}, language_boost: {} },
    ...{ output_format: { enum: ["wav", "MP3_44100", "mp3"] }, format: { enum: ["mp3"] } },
    ...{ steps: { default: 50 }, mode: { default: null } },
  };
  // The lyrics here and the seed below have no field in this reader, so neither may turn up in the
  // body.
  const speech: AudioJob = {
    ...{ kind: "speech", voice: "bob", direction: "softly", speed: 1.2, language: "de" },
    lyrics: "la",
  };
  expect(bodyOf(reader, speech, { prompt: "Hello", seed: 4 })).toEqual({
    ...{ gen_text: "Hello", speaker: "bob", style: "softly", speaking_rate: 1.2 },
    ...{ language_boost: "de", output_format: "MP3_44100", steps: 50 },
  });
  // input is read as the role text and tags as prompt. A music job puts its prompt in tags, so
  // input stays unset, and the negative prompt is dropped for want of a field.
  const singer = { input: {}, tags: {}, lyrics: {}, make_instrumental: {}, seed: {} };
  const song: AudioJob = { kind: "music", lyrics: "la", instrumental: true };
  expect(bodyOf(singer, song, { prompt: "Folk", seed: 4, negativePrompt: "drums" })).toEqual({
    ...{ tags: "Folk", lyrics: "la", make_instrumental: true, seed: 4 },
  });
});

test("a model that tells nothing takes a prompt", () => {
  // A schema without properties counts as unreadable, which is not the same as one with no fields.
  expect(readAudioInputs({ type: "object" }, {})).toBeUndefined();
  const kinds = audioKinds(EMPTY_AUDIO_SCHEMA, { id: "acme/song-gen" });
  const { audio, family } = audioCapabilities(EMPTY_AUDIO_SCHEMA, kinds, "replicate-audio");
  expect(family).toBe("replicate-audio");
  // Keys that hold undefined, such as maxChars, fall away in JSON, so this compares what would be
  // left after sending.
  expect(JSON.parse(JSON.stringify(audio))).toEqual({
    ...{ kinds: ["music"], direction: false, speed: false, lyrics: false, vocals: "none" },
  });
  // The length has no field to go to and is dropped, yet the prompt is sent although the schema
  // names none.
  const job: AudioJob = { kind: "music", seconds: 5 };
  expect(audioBody(EMPTY_AUDIO_SCHEMA, madeRequest({ audio: job }))).toEqual({
    prompt: "A lighthouse",
  });
});

// audio wins over output, and an address inside a record is taken as it stands: blob:x passes
// there but wouldn't as a bare string. Strings that are no address are passed over until one fits,
// and text isn't among the keys that are searched.
test.each([
  ["https://a.test/x.mp3", "https://a.test/x.mp3"],
  ["x.mp3", undefined],
  [{ audio: { url: "blob:x" }, output: "https://a.test/other" }, "blob:x"],
  [{ audio: "x", output: ["x", "data:audio/mpeg;base64,AAAA"] }, "data:audio/mpeg;base64,AAAA"],
  [[{ seed: 3 }, { audio_file: { url: "https://a.test/y" } }], "https://a.test/y"],
  [{ text: "https://a.test" }, undefined],
])("the address of the sound in %j", (answer, url) => {
  expect(soundUrl(answer)).toBe(url);
});
