/*
 * Pins what each speech service is asked for and how its lists of models and voices are read. The
 * table of requests compares the path and part of the JSON body of one job per row. Later tests
 * play answers for single routes and look at the models that come out, with their voices and
 * limits. The rest deal with a missing voice and with faults that come in answers of status 200.
 */
import { expect, test } from "vitest";
import type { AudioJob, ImageRequest } from "../media-adapter.ts";
import { soundModel } from "./sound-model.ts";
import { type SoundPreset, trialSounds } from "./trial-sounds.ts";

/**
 * ElevenLabs gets the direction in its text only where the model's capabilities say so, as the
 * first two rows of the table show.
 */
const directed = soundModel({ kinds: ["speech"], direction: true });
/**
 * The space in the voice shows whether it is encoded in a path (v%201) and left alone in a body. A
 * speed of 2 lies above what some services take: it becomes 1.2 for ElevenLabs and 1.5 for
 * Cartesia and xAI, while Fish Audio gets 2.
 */
const speech: AudioJob = { kind: "speech", voice: "v 1", direction: "softly", speed: 2 };
const plain: AudioJob = { kind: "speech" };
const mp3 = "output_format=mp3_44100_128";

/**
 * Each row has the preset, the job, further fields of the request, and the path and body expected.
 * The body is compared in part, so a field that a row leaves out isn't checked: the row of Fish
 * Audio with a seed would also pass if the seed were sent.
 */
const requests: readonly (readonly [
  SoundPreset,
  audio: AudioJob,
  request: Partial<ImageRequest>,
  path: string,
  json: object,
])[] = [
  [
    "elevenlabs",
    { ...speech, language: "de" },
    { capabilities: directed, seed: 3 },
    `/v1/text-to-speech/v%201?${mp3}`,
    { text: "[softly] Hello", voice_settings: { speed: 1.2 }, language_code: "de", seed: 3 },
  ],
  [
    "elevenlabs",
    { ...speech, speed: 0.5 },
    {},
    `/v1/text-to-speech/v%201?${mp3}`,
    { text: "Hello", voice_settings: { speed: 0.7 } },
  ],
  [
    "elevenlabs",
    { kind: "music", seconds: 45.5, instrumental: true },
    {},
    `/v1/music?${mp3}`,
    { prompt: "Hello", music_length_ms: 45_500, force_instrumental: true },
  ],
  [
    "elevenlabs",
    { kind: "sound", seconds: 0.5 },
    {},
    `/v1/sound-generation?${mp3}`,
    { text: "Hello", duration_seconds: 0.5 },
  ],
  [
    "cartesia",
    { ...speech, language: "German" },
    {},
    "/tts/bytes",
    { voice: { mode: "id", id: "v 1" }, generation_config: { speed: 1.5 }, language: "de" },
  ],
  ["deepgram", speech, {}, "/v1/speak?model=v%201&encoding=mp3", { text: "Hello" }],
  ["deepgram", plain, {}, "/v1/speak?model=aura-2-thalia-en&encoding=mp3", { text: "Hello" }],
  [
    "fish-audio",
    speech,
    { seed: 3 },
    "/v1/tts",
    { text: "[softly] Hello", reference_id: "v 1", prosody: { speed: 2 } },
  ],
  ["fish-audio", speech, { model: "s1" }, "/v1/tts", { text: "(softly) Hello" }],
  ["fish-speech", plain, { seed: 3 }, "/v1/tts", { text: "Hello", seed: 3 }],
  [
    "minimax-audio",
    { ...plain, language: "en-GB" },
    {},
    "/v1/t2a_v2",
    {
      ...{ output_format: "hex", language_boost: "English" },
      voice_setting: { voice_id: "English_expressive_narrator" },
    },
  ],
  [
    "minimax-audio",
    { ...plain, language: "yue" },
    {},
    "/v1/t2a_v2",
    { language_boost: "Chinese,Yue" },
  ],
  ["minimax-audio", { ...plain, language: "Latin" }, {}, "/v1/t2a_v2", { language_boost: "auto" }],
  [
    "xai-speech",
    speech,
    {},
    "/v1/tts",
    { text: "[softly] Hello", language: "auto", voice_id: "v 1", speed: 1.5 },
  ],
];

// A fresh service for each row, so no job sees the log of another.
test.each(requests)("%s is asked for %j", async (preset, audio, more, path, json) => {
  const { sent } = await trialSounds(preset);
  expect(await sent(audio, more)).toMatchObject({ path, json });
});

test("the hosted Fish Audio learns the model from a header", async () => {
  // Reads the header from the logged request, because the path and the body alone wouldn't show
  // which model was asked for.
  const modelOf = async (preset: SoundPreset) =>
    (await (await trialSounds(preset)).sent(plain, { model: "s2-pro" })).headers?.get("model");
  expect(await modelOf("fish-audio")).toBe("s2-pro");
  // The same job for the other preset carries no such header.
  expect(await modelOf("fish-speech")).toBeNull();
});

test("ElevenLabs lists its models with the account's voices", async () => {
  // The second page says that there is more but gives no token for it, so the listing has to stop
  // there and not ask for the same page again. Its voice is a bare string, while the first page
  // has records.
  const routes = {
    "GET /v1/models": [
      { model_id: "eleven_v3", name: "Eleven v3", languages: [{ language_id: "en" }] },
      { model_id: "eleven_flash_v2_5", can_do_text_to_speech: true },
      { model_id: "eleven_multilingual_v2", maximum_text_length_per_request: 9000 },
      { model_id: "eleven_multilingual_sts_v2" },
      { model_id: "scribe_v1" },
      { model_id: "eleven_old", can_do_text_to_speech: false },
    ],
    "GET /v2/voices": { voices: [{ voice_id: "a" }], has_more: true, next_page_token: "n" },
    "GET /v2/voices?page_size=100&next_page_token=n": { voices: ["b"], has_more: true },
  };
  const models = await (await trialSounds("elevenlabs", { routes })).models();
  // A length that the service tells wins, as 9000 does here. The 5000 and 40,000 aren't in its
  // answer and come from what is known of these models. The default voice is the first one listed,
  // "a".
  expect(models).toMatchObject({
    eleven_v3: { direction: true, maxChars: 5000, languages: ["en"], defaultVoice: "a" },
    eleven_flash_v2_5: { direction: false, maxChars: 40_000 },
    eleven_multilingual_v2: { direction: false, maxChars: 9000 },
    music_v2_5: { kinds: ["music"] },
  });
  // The count keeps out models that can't turn text into speech, such as the one that says so with
  // false.
  expect(Object.keys(models)).toHaveLength(6);
  expect(models.eleven_v3?.voices?.map(({ id }) => id)).toEqual(["a", "b"]);
});

test("ElevenLabs says nothing without a voice", async () => {
  const { events, server } = await trialSounds("elevenlabs");
  const message = "Painter sent no image: no voice was chosen, and this account has none";
  expect(await events(plain)).toMatchObject([{ error: { message } }]);
  // The job ends before the service is asked to speak, so nothing is logged.
  expect(server.log).toEqual([]);
});

// The known models come first, in their own order, and the typed ones follow with the source
// "default".
test("models that somebody typed in stand beside those that are known", async () => {
  const typed = { instance: { models: ["sonic-3", "sonic-4"] } };
  const models = await (await trialSounds("cartesia", typed)).models();
  expect(Object.entries(models).map(([id, { source }]) => `${id} ${source}`)).toEqual([
    "sonic-3.6 catalog",
    "sonic-3.5 catalog",
    "sonic-3 default",
    "sonic-4 default",
  ]);
});

// Each row has the answer for the route of the voices, the voices expected from it and the one
// that speaks by default. Deepgram's older voice is dropped, and its tags and accent become one
// description. MiniMax's cloned voices come before those of the system, so "c" is the default
// although "s" was listed first. For xAI "eve" stays the default although "ara" comes first; the
// empty object only demands that a second voice is there.
test.each<
  readonly [SoundPreset, routes: Record<string, unknown>, voices: readonly object[], usual: string]
>([
  [
    "deepgram",
    {
      "GET /v1/models": {
        tts: [
          { canonical_name: "aura-asteria-en" },
          {
            canonical_name: "aura-2-zeus-en",
            name: "zeus",
            metadata: { tags: ["deep", "calm"], accent: "American" },
            languages: ["en"],
          },
        ],
      },
    },
    [
      {
        ...{ id: "aura-2-zeus-en", name: "Zeus", languages: ["en"] },
        description: "deep, calm, American",
      },
    ],
    "aura-2-zeus-en",
  ],
  [
    "fish-audio",
    { "GET /model": { items: [{ _id: "f1", title: "Mine", description: "", languages: [] }] } },
    [{ id: "f1", name: "Mine" }],
    "f1",
  ],
  [
    "minimax-audio",
    {
      "POST /v1/get_voice": {
        system_voice: [{ voice_id: "s", voice_name: "Sam", description: ["Warm", "voice"] }],
        voice_cloning: [{ voice_id: "c", description: [] }],
      },
    },
    [
      { id: "c", name: "c" },
      { id: "s", name: "Sam", description: "Warm voice" },
    ],
    "c",
  ],
  ["xai-speech", { "GET /v1/tts/voices": { voices: ["ara", "eve"] } }, [{ id: "ara" }, {}], "eve"],
])("the voices of %s", async (preset, routes, voices, defaultVoice) => {
  // Looks at the first model only.
  const [model] = Object.values(await (await trialSounds(preset, { routes })).models());
  expect(model).toMatchObject({ voices, defaultVoice });
});

// No route is played for the voices here, so the adapter has to fall back on those it knows
// itself. The number is how many that is.
test.each<readonly [SoundPreset, number, first: object, usual: string]>([
  ["deepgram", 40, { id: "aura-2-thalia-en", name: "Thalia" }, "aura-2-thalia-en"],
  ["xai-speech", 5, { id: "eve", name: "Eve" }, "eve"],
])("%s has voices also when it doesn't tell them", async (preset, count, first, defaultVoice) => {
  const [model] = Object.values(await (await trialSounds(preset)).models());
  expect(model?.voices).toHaveLength(count);
  // The key 0 checks the first voice without writing out the others.
  expect(model).toMatchObject({ voices: { 0: first }, defaultVoice });
});

test("MiniMax tells of its faults in good answers", async () => {
  // Builds the part of an answer in which MiniMax tells how it went. The code 0 means success, and
  // the message may be missing.
  const fault = (status_code: number, status_msg?: string) => ({
    base_resp: { status_code, status_msg },
  });
  // Three jobs take these in order: a refusal with a message, an error that has only its number,
  // and a success whose audio isn't hex. The first message repeats the key, which has to come out
  // as ***.
  const { events } = await trialSounds("minimax-audio", {
    answers: [
      { json: fault(1026, "Too hot for right-key") },
      { json: fault(1008) },
      { json: { ...fault(0), data: { audio: "no hex" } } },
    ],
  });
  // Each call runs a new job and so takes the next answer; its first event is already the end.
  const end = async () => (await events(plain))[0];
  expect(await end()).toMatchObject({
    reason: "refused",
    error: { message: "Painter refused this: Too hot for ***" },
  });
  expect(await end()).toMatchObject({
    reason: "error",
    error: { message: "Painter request failed: error 1008" },
  });
  expect(await end()).toMatchObject({
    error: { message: "Painter sent no image: its answer had no sound" },
  });
  // The health check reads the same fault from the route of the voices. Each call has its own
  // service, because the played route is fixed when that is made.
  const health = async (answer: object) => {
    const routes = { "POST /v1/get_voice": answer };
    return (await trialSounds("minimax-audio", { routes })).adapter.health();
  };
  expect(await health(fault(1004, "Bad key"))).toMatchObject({ ok: false, error: "Bad key" });
  // Without a message the number is told instead.
  expect(await health(fault(1004))).toMatchObject({ error: "MiniMax answered with error 1004." });
});
