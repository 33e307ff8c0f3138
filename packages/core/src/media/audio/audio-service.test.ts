/*
 * Runs the audio service against a trial studio whose models are scripted: the capabilities given
 * for each model decide what it is asked for, and the job decides what it yields. Three models
 * recur: one with many voices, one for two speakers, and one for music and sound effects. The
 * tests follow the choice of a model, the list that a chat model is shown, and the trial of a
 * provider.
 */
import {
  type AudioCapabilities,
  type ImageCapabilities,
  ImageProviderDraft,
} from "@velmora/protocol/images";
import { wavFile } from "@velmora/testkit/media-files";
import { expect, test } from "vitest";
import { audioDependencies } from "../../backend/areas/media-dependencies.ts";
import type { GenerateAudioInput } from "../../tools/generate-media/generate-audio-tool.ts";
import { textOf, trialStudio } from "../making/trial-studio.ts";
import type { ImageRequest } from "../media-adapter.ts";
import type { ScriptedJob } from "../scripted-dialect.ts";
import { AudioService } from "./audio-service.ts";

type Models = Readonly<Record<string, Partial<ImageCapabilities>>>;

const able = (audio: AudioCapabilities): Partial<ImageCapabilities> => ({ output: "audio", audio });
/**
 * More voices than the list names, so that its shortening shows: 30 are written out and 15 are
 * counted.
 */
const voices = Array.from({ length: 45 }, (_, at) => ({ id: `v${at}`, name: `Voice ${at}` }));
const speakers = ["Ann", "Bob"].map((name) => ({ name, voice: "v1" }));
const alone = able({ kinds: ["speech"], voices, defaultVoice: "v7", maxChars: 500 });
const duo = able({ kinds: ["speech"], maxSpeakers: 2, languages: ["de", "en"] });
const band = able({
  kinds: ["music", "sound"],
  durations: { kind: "range", min: 1, max: 60 },
  vocals: "none",
});

const sings: ScriptedJob = async function* () {
  yield { type: "audio", bytes: new Uint8Array(wavFile(2)) };
};

/**
 * The service shares the trial's services, registry and clock, so preferences set through
 * `services` and sounds stored by the service are seen on both sides.
 */
async function studio(models: Models, job = sings, settings = {}) {
  const trial = await trialStudio({ models, job, settings });
  const { services, registry, clock, context } = trial;
  const audio = new AudioService({ ...audioDependencies(services), registry, clock });
  const generate = async (input: GenerateAudioInput) =>
    textOf(await audio.generate(input, context));
  return { ...trial, audio, generate };
}

test("the model that can do it makes the sound", async () => {
  const { generate } = await studio({ alone, duo });
  expect(await generate({ kind: "speech", text: "Hi" })).toMatch(
    /^Generated speech with alone \(voice Voice 7, 2 s, made in 1 s\): aud_/,
  );
  // Two speakers rule out `alone`, which has no `maxSpeakers`, so the choice falls on `duo`.
  const talk = { kind: "speech", text: "Ann: Hi", speakers } as const;
  expect(await generate(talk)).toContain("with duo (voice Ann: v1, Bob: v1, 2 s,");
  // A model that is named isn't swapped for an abler one. The name matches in any case, and the
  // refusal comes back as text instead of an exception.
  expect(await generate({ ...talk, model: "ALONE" })).toMatch(/^This model speaks in one voice/);
  expect(await generate({ kind: "music", prompt: "Waltz" })).toBe(
    "No model here makes music; the sound models here make speech. Tell the person.",
  );
  // Blank text counts as none.
  expect(await generate({ kind: "speech", text: " " })).toBe(
    "Speech needs `text`: exactly the words to say.",
  );
});

test("models are told of those that make sounds, and of their voices", async () => {
  const { audio, services, userId } = await studio({ alone, duo, band });
  // Preferences name a model with its provider before the slash, as the list does.
  services.prefs.set(userId, ["models"], { music: "p/band", sound: "p/band" });
  const list = await audio.modelList({ userId, mode: "chat", temporary: false });
  // The voices take a line of their own below their model. The models come back as alone, band,
  // duo, though the studio got `duo` before `band`.
  const [first, named, ...others] = list.split("\n");
  expect(first).toBe("- p/alone (alone): speech; at most 500 characters a call");
  expect(named).toMatch(/^ {2}voices: v7 \(Voice 7\) \[usual\], v0 \(Voice 0\), .*, and 15 more$/);
  expect(others).toEqual([
    "- p/band (band): music, sound effects (the person's choice for music and sound effects); 1 to 60 seconds; instrumental only",
    "- p/duo (duo): speech; up to 2 speakers in one call; de/en; voice: its own",
  ]);
});

test("an admin hears a provider that may not be saved yet", async () => {
  const requests: ImageRequest[] = [];
  const { audio, services } = await studio({ band, duo, film: {} }, async function* (request) {
    requests.push(request);
    // Every other model ends without yielding a sound, which the last expectation relies on.
    if (request.model === "band") yield* sings(request);
  });
  const draft = { id: "new", type: "openai-speech", name: "New", baseUrl: "https://new.example" };
  const config = ImageProviderDraft.parse(draft);
  // No model is named here, and the trial goes to `band`, as the music in the result shows.
  const sound = await audio.trySound(config);
  expect(sound).toMatchObject({
    ...{ mime: "audio/wav", seconds: 2, kind: "music", text: "A calm, warm piano melody" },
  });
  // The request keeps to what `band` can do: 5 seconds lie within its 1 to 60, and it has no
  // vocals.
  expect(requests[0]?.audio).toMatchObject({ kind: "music", seconds: 5, instrumental: true });
  // The sound is stored whole, even though its provider is only a draft.
  expect(await services.blobs.read(sound.blob)).toHaveLength(wavFile(2).length);
  await expect(audio.trySound(config, "duo")).rejects.toThrow("New made no sound.");
});
