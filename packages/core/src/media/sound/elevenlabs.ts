/*
 * Makes speech, music and sound effects through one account. Listing joins the speech models that
 * the service reports, each given the account's voices, with a fixed set of music and effects
 * models. A run passes through `generate`, which stops early when speech has no voice; otherwise
 * `jobOf` picks the path and body for the kind of audio, and `sendForSound` does the sending.
 */
import type { AudioVoice } from "@velmora/protocol/images";
import { arr, num, rec, str } from "../../loose-values.ts";
import { jsonHeaders, mergedHeaders, requestJson } from "../../providers/http/provider-request.ts";
import { clamp } from "../durations.ts";
import type {
  AudioJob,
  ImageAdapter,
  ImageAdapterDeps,
  ImageEvent,
  ImageInstance,
  ImageRequest,
  ListedMediaModel,
} from "../media-adapter.ts";
import { listedModel, noImage } from "../requests/service-answers.ts";
import { adapter } from "./sound-adapter.ts";
import { sendForSound } from "./sound-answers.ts";
import { soundModel } from "./sound-model.ts";
import { distinctVoices, parseVoices, withVoices } from "./voices.ts";

const FORMAT = "mp3_44100_128";
const SLOWEST = 0.7;
const FASTEST = 1.2;

export function createElevenLabs(instance: ImageInstance, deps: ImageAdapterDeps): ImageAdapter {
  const auth: Record<string, string> = instance.apiKey ? { "xi-api-key": instance.apiKey } : {};
  const readHeaders = mergedHeaders(instance.headers, auth);
  const read = (path: string, signal?: AbortSignal) =>
    requestJson(deps, instance, instance.baseUrl + path, { headers: readHeaders, signal });
  return adapter(instance, deps, {
    type: "elevenlabs",
    listModels: async (signal) => {
      // Both requests run at once, but they may fail differently: without voices the models are
      // still listed, while a failed model request rejects the whole listing.
      const [models, voices] = await Promise.all([
        read("/v1/models", signal),
        accountVoices((path) => read(path, signal)).catch(() => []),
      ]);
      return [...speechModels(instance, models, voices), ...otherModels(instance)];
    },
    healthPath: "/v1/models",
    headers: readHeaders,
    run: (request) => generate(instance, deps, request, jsonHeaders(instance, auth)),
  });
}

const MOST_VOICE_PAGES = 10;

/**
 * Follows the page tokens for at most 10 pages of 100 voices, so it asks for no more than 1000.
 * The limit also ends the loop if the service keeps announcing further pages. One page that fails
 * rejects the whole walk, including the voices gathered so far, and the caller then goes on with
 * none.
 */
async function accountVoices(read: (path: string) => Promise<unknown>): Promise<AudioVoice[]> {
  const voices: AudioVoice[] = [];
  let path = "/v2/voices?page_size=100";
  for (let page = 0; page < MOST_VOICE_PAGES; page += 1) {
    const answer = rec(await read(path));
    voices.push(...parseVoices(answer));
    const token = str(answer.next_page_token);
    // Another page needs both the flag and a token, since the next path can't be built without the
    // token.
    if (answer.has_more !== true || !token) break;
    path = `/v2/voices?page_size=100&next_page_token=${encodeURIComponent(token)}`;
  }
  return distinctVoices(voices);
}

const NOT_SPEECH = /sts|speech_to_speech|scribe/i;

function speechModels(
  instance: ImageInstance,
  answer: unknown,
  voices: readonly AudioVoice[],
): ListedMediaModel[] {
  return arr(answer)
    .map(rec)
    .flatMap((model) => {
      const id = str(model.model_id);
      // An empty array makes `flatMap` drop the model. A model is dropped for an explicit `false`;
      // one that says nothing about speech stays, unless its id tells otherwise.
      if (!id || NOT_SPEECH.test(id) || model.can_do_text_to_speech === false) return [];
      const languages = arr(model.languages).flatMap((each) => str(rec(each).language_id) || []);
      const capabilities = soundModel(
        {
          kinds: ["speech"],
          ...withVoices(voices),
          // These read an instruction in brackets as one.
          direction: /v3|v4/.test(id),
          speed: true,
          maxChars: num(model.maximum_text_length_per_request) || mostChars(id),
          ...(languages.length > 0 && { languages }),
        },
        { seed: true },
      );
      return listedModel(instance, id, capabilities, "detected", {
        displayName: str(model.name) || id,
        description: str(model.description)?.slice(0, 200),
      });
    });
}

/**
 * The first pattern that matches wins, so the order counts: an id with both `flash` and `v3` gets
 * 40,000 characters, not 5000. `eleven_multilingual_v2` gets 10,000, and an id that matches
 * nothing has no limit here. The table is asked when the service reports no limit of its own, or
 * 0.
 */
const TEXT_LIMITS: readonly (readonly [id: RegExp, chars: number])[] = [
  [/flash/, 40_000],
  [/v3/, 5000],
  [/v4|multilingual/, 10_000],
];

const mostChars = (id: string) => TEXT_LIMITS.find(([pattern]) => pattern.test(id))?.[1];

/**
 * These are listed whatever the model request returned, and so carry the source `catalog` instead
 * of `detected`.
 */
function otherModels(instance: ImageInstance): ListedMediaModel[] {
  const music = soundModel({
    kinds: ["music"],
    durations: { kind: "range", min: 3, max: 600, step: 1 },
    defaultSeconds: 30,
    lyrics: false,
    vocals: "optional",
  });
  const effects = soundModel({
    kinds: ["sound"],
    durations: { kind: "range", min: 0.5, max: 30 },
    defaultSeconds: 5,
  });
  const models = [
    ["music_v2_5", "Eleven Music v2.5", music],
    ["music_v2", "Eleven Music v2", music],
    ["eleven_text_to_sound_v3", "Eleven Sound Effects v3", effects],
  ] as const;
  return models.map(([id, displayName, capabilities]) =>
    listedModel(instance, id, capabilities, "catalog", { displayName }),
  );
}

async function* generate(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  request: ImageRequest,
  headers: Readonly<Record<string, string>>,
): AsyncGenerator<ImageEvent, void, undefined> {
  const { audio = { kind: "speech" } } = request;
  // For speech the voice is part of the path, so without one there is nothing to send. Music and
  // sound effects go on without a voice.
  if (audio.kind === "speech" && !audio.voice) {
    yield noImage(instance, "no voice was chosen, and this account has none");
    return;
  }
  const { path, body } = jobOf(request, audio);
  const url = `${instance.baseUrl}${path}?output_format=${FORMAT}`;
  yield* sendForSound(instance, deps, request, url, { headers, body });
}

/**
 * Each kind has its own path and its own names for the same things: the text is `text` for speech
 * and effects but `prompt` for music, and the length is in milliseconds for music but in seconds
 * for effects. Fields left undefined vanish from the JSON.
 */
function jobOf(
  { model: model_id, prompt, seed, capabilities }: ImageRequest,
  { kind, voice = "", direction, speed, language, seconds, instrumental }: AudioJob,
): { readonly path: string; readonly body: object } {
  switch (kind) {
    case "speech": {
      // With the direction "softly", the prompt "Hi" becomes "[softly] Hi". A model whose
      // capabilities lack direction gets the bare prompt, and the direction is dropped.
      const isDirected = direction && capabilities.audio?.direction;
      const body = {
        text: isDirected ? `[${direction}] ${prompt}` : prompt,
        model_id,
        language_code: language,
        voice_settings: speed && { speed: clamp(speed, SLOWEST, FASTEST) },
        seed,
      };
      return { path: `/v1/text-to-speech/${encodeURIComponent(voice)}`, body };
    }
    case "music": {
      // Rounded to whole milliseconds, so 2.5 seconds become 2500. Without a length it stays
      // undefined and the field is left out.
      const music_length_ms = seconds && Math.round(seconds * 1000);
      const body = { prompt, model_id, music_length_ms, force_instrumental: instrumental };
      return { path: "/v1/music", body };
    }
    case "sound":
      return {
        path: "/v1/sound-generation",
        body: { text: prompt, model_id, duration_seconds: seconds },
      };
  }
}
