/*
 * Checks the speech adapter from outside: what a preset sends for a given job, and which models it
 * lists for given answers of the service. `trialSounds` sets up an adapter for a preset; its
 * `sent` gives back the request that went out, and its `models` the listing, keyed by model id.
 * The routes hold the service's answers, so the expected values follow from them together with the
 * service tables and name patterns.
 */
import { describe, expect, test } from "vitest";
import type { AudioJob, ImageRequest } from "../media-adapter.ts";
import { type SoundPreset, trialSounds } from "./trial-sounds.ts";

const model = "tts";
/**
 * Sets voice, direction, speed and language at once, so a field missing from an expected body is
 * one that the preset holds back.
 */
const everything: AudioJob = {
  ...{ kind: "speech", voice: "v1", direction: "softly", speed: 1.2, language: "de" },
};
/**
 * The voice isn't in here because Mistral's row needs it under `voice_id`.
 */
const shared = { model, input: "Hello" };
const plain = { ...shared, voice: "v1", response_format: "mp3" };

// Each row holds the complete body. `toEqual` fails on an extra field, so Together's row also
// proves that speed, direction and language stay out.
test.each<readonly [SoundPreset, object]>([
  ["openai-speech", { ...plain, speed: 1.2, instructions: "softly" }],
  ["groq-speech", { ...plain, response_format: "wav" }],
  ["together-speech", plain],
  ["mistral-speech", { ...shared, voice_id: "v1", response_format: "mp3" }],
  ["kokoro", { ...plain, speed: 1.2, stream: false }],
  ["chatterbox", { ...plain, speed: 1.2, language: "de" }],
  ["localai-speech", { ...plain, speed: 1.2, instructions: "softly", language: "de" }],
])("%s gets the fields that it knows", async (preset, body) => {
  const { sent } = await trialSounds(preset);
  expect((await sent(everything, { model })).json).toEqual(body);
});

test("Azure has an address for each deployment", async () => {
  const { sent } = await trialSounds("azure-speech");
  // The space in the name shows that the deployment is escaped in the path.
  const { path, headers } = await sent(everything, { model: "my mini-tts" });
  expect(path).toBe(
    "/openai/deployments/my%20mini-tts/audio/speech?api-version=2025-04-01-preview",
  );
  // Azure takes its key in an `api-key` header, so no bearer header may go out.
  expect(headers?.has("authorization")).toBe(false);
});

test("several people speak in one request", async () => {
  const { sent } = await trialSounds("openrouter-speech");
  const speakers = [
    { name: "Ann", voice: "a" },
    { name: "Bob", voice: "b" },
  ];
  const said = async (prompt: string, more: Partial<ImageRequest> = {}) =>
    (await sent({ kind: "speech", speakers }, { prompt, ...more })).json;
  // Labels match in any case and with spaces around the name. An unlabelled line joins the turn
  // before it with a space, and the last `Ann:`, with nothing to say, stays in Bob's text instead
  // of starting an empty turn.
  expect(await said("Ann: Hi\r\n\n bob : Hello there\nand welcome\nAnn:\n", { model })).toEqual({
    model,
    input: [
      { text: "Hi", voice: "a" },
      { text: "Hello there and welcome Ann:", voice: "b" },
    ],
    response_format: "mp3",
  });
  // Text before the first label goes to the first speaker, and `3:15` isn't taken for a label. The
  // `google/` prefix switches the format to `pcm`.
  expect(await said("It rains.\nBob: 3:15 pm.", { model: "google/gemini-tts" })).toMatchObject({
    input: [
      { text: "It rains.", voice: "a" },
      { text: "3:15 pm.", voice: "b" },
    ],
    response_format: "pcm",
  });
});

test("LocalAI also makes music", async () => {
  const { sent } = await trialSounds("localai-speech");
  const song: AudioJob = {
    ...{ kind: "music", seconds: 12, lyrics: "la", instrumental: true, language: "de" },
  };
  // Any job that isn't speech takes this path, which has field names of its own: `language` leaves
  // as `vocal_language`, `seconds` as `duration_seconds`.
  expect(await sent(song, { model: "ace-step" })).toMatchObject({
    path: "/v1/sound-generation",
    json: {
      ...{ model_id: "ace-step", text: "Hello", duration_seconds: 12 },
      ...{ lyrics: "la", instrumental: true, vocal_language: "de" },
    },
  });
});

describe("the models of", () => {
  const models = async (
    preset: SoundPreset,
    routes: Readonly<Record<string, unknown>> = {},
    typed: readonly string[] = [],
  ) => (await trialSounds(preset, { routes, instance: { models: typed } })).models();
  const reported = (...ids: readonly string[]) => ({ data: ids.map((id) => ({ id })) });
  // Voices told as bare ids come back with the id as their name too.
  const named = (...ids: readonly string[]) => ids.map((id) => ({ id, name: id }));
  const VOICES = "GET /v1/audio/voices";

  test("OpenAI and Groq are known", async () => {
    // `tts-1` is both typed and in the table, and must keep its `catalog` source; the unknown
    // `tts-9` joins at the end as `default`.
    const own = await models("openai-speech", {}, ["tts-1", "tts-9"]);
    expect(own).toMatchObject({
      "gpt-4o-mini-tts": {
        displayName: "GPT-4o mini TTS (until 6 January 2027)",
        direction: true,
        maxChars: 4096,
      },
      "tts-1-hd": { defaultVoice: "alloy", direction: false },
      "tts-1": { source: "catalog" },
      "tts-9": { source: "default", direction: true },
    });
    // Table order first, then the typed id: 10 + 3 voices for GPT-4o mini, 9 for each TTS-1 model,
    // none for `tts-9`.
    expect(Object.values(own).map(({ voices }) => voices?.length)).toEqual([13, 9, 9, undefined]);
    const orpheus = (await models("groq-speech"))["canopylabs/orpheus-v1-english"];
    expect(orpheus).toMatchObject({ maxChars: 200, direction: false });
    expect(orpheus?.voices?.[3]).toEqual({ id: "austin", name: "Austin", description: "male" });
  });

  test("Azure are its deployments", async () => {
    // With nothing typed, the single entry `tts` stands in. Its name lacks `mini-tts`, so it takes
    // no directions, unlike the deployment below.
    expect(await models("azure-speech")).toMatchObject({
      tts: { defaultVoice: "alloy", direction: false },
    });
    expect(await models("azure-speech", {}, ["our-mini-tts"])).toMatchObject({
      "our-mini-tts": { direction: true },
    });
  });

  test("Mistral speak in all voices, also those on further pages", async () => {
    const page = { data: [{ slug: "anna", gender: "female", age: 30, tags: ["calm"] }] };
    const voices = "GET /v2/audio/voices";
    // The token `a b` must come back escaped as `a%20b`, or the second page and its voice would be
    // missed.
    const found = await models("mistral-speech", {
      [voices]: { ...page, next_page_token: "a b" },
      [`${voices}?page_size=100&page_token=a%20b`]: { data: [{ id: "ben", languages: ["de"] }] },
    });
    // The second voice has no slug, so its id is used instead.
    expect(found["voxtral-mini-tts-3-0"]?.voices).toEqual([
      { id: "anna", name: "anna", description: "female, 30, calm" },
      { id: "ben", name: "ben", languages: ["de"] },
    ]);
  });

  test("Together each have their own voices", async () => {
    // One answer holds both lists, and each model must get just the entry that names it.
    const data = [
      { model: "cartesia/sonic", voices: ["a"] },
      { model: "hexgrad/Kokoro-82M", voices: ["b"] },
    ];
    expect(await models("together-speech", { "GET /v1/voices": { data } })).toMatchObject({
      "cartesia/sonic": { voices: named("a") },
      "hexgrad/Kokoro-82M": { voices: named("b") },
    });
  });

  test("Kokoro are one", async () => {
    // `tts-1` is dropped because the server also reports `kokoro`; the typed `mine` is kept
    // regardless.
    const routes = { "GET /v1/models": reported("tts-1", "kokoro"), [VOICES]: { voices: ["af"] } };
    const found = await models("kokoro", routes, ["mine"]);
    expect(Object.keys(found)).toEqual(["kokoro", "mine"]);
    expect(found.kokoro?.voices).toEqual(named("af"));
  });

  test("Speaches bring their own voices", async () => {
    const voices = [{ name: "af_heart", language: "en-us", gender: "female", id: "af_heart" }];
    // The voices come within the list of models, so no route for voices is needed.
    const data = [{ id: "speaches-ai/Kokoro-82M", task: "text-to-speech", voices }];
    const listed = { "GET /v1/models?task=text-to-speech": { data } };
    expect((await models("speaches", listed))["speaches-ai/Kokoro-82M"]).toMatchObject({
      voices: [{ id: "af_heart", languages: ["en-us"] }],
      defaultVoice: "af_heart",
    });
  });

  test("LocalAI are those that sound like it, and speak in voices of their own", async () => {
    // `llama-3` fits neither name pattern. The voices' route carries a model id because this
    // preset asks for each speech model separately.
    const found = await models("localai-speech", {
      "GET /v1/models": reported("llama-3", "kokoro-v1", "musicgen-small", "audioldm2", "yue"),
      [`${VOICES}?model=kokoro-v1`]: ["af"],
    });
    expect(found).toMatchObject({
      "kokoro-v1": { kinds: ["speech"], voices: named("af") },
      "musicgen-small": { kinds: ["music", "sound"], vocals: "none", defaultSeconds: 30 },
      audioldm2: { kinds: ["sound"] },
      yue: { lyrics: true, vocals: "optional" },
    });
    expect(found).not.toHaveProperty("llama-3");
  });

  test("OpenRouter are those that it lists", async () => {
    // Covers both sides of the dialogue rule: `google/` and `s2-pro` allow two speakers, `s1`
    // doesn't.
    const data = [
      { id: "google/gemini-tts", name: "Gemini", supported_voices: ["Kore"] },
      { id: "fish-audio/s1" },
      { id: "fish-audio/s2-pro" },
    ];
    expect(await models("openrouter-speech", { "GET /v1/models": { data } })).toMatchObject({
      "google/gemini-tts": { displayName: "Gemini", maxSpeakers: 2, defaultVoice: "Kore" },
      "fish-audio/s1": { maxSpeakers: undefined },
      "fish-audio/s2-pro": { maxSpeakers: 2 },
    });
    // A failure of the model list itself must reach the caller here, not turn into an empty list.
    const { adapter } = await trialSounds("openrouter-speech", { apiKey: "other" });
    await expect(adapter.listModels()).rejects.toThrow("rejected the credentials");
  });

  test("Ollama are those that can speak", async () => {
    const found = await models("ollama-speech", {
      "GET /api/tags": { models: [{ name: "phonon" }] },
      "POST /api/show": { capabilities: ["speech"], voices: ["a"] },
    });
    // Speed is false because the service's record doesn't declare it, and 4096 comes from that
    // record too, not from the answer.
    expect(found).toMatchObject({ phonon: { voices: named("a"), speed: false, maxChars: 4096 } });
    expect(await models("ollama-speech", { "GET /api/tags": reported("llama") })).toEqual({});
  });
});
