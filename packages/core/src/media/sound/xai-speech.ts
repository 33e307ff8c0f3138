/*
 * Offers a speech service as one model with a voice list and a single way to make sound. Listing
 * asks for the voices and builds the model's abilities from the answer, with the known names as a
 * fallback. A run turns the request into a JSON body and passes it to the shared sender, with
 * headers of its own rather than the merged ones that the listing uses.
 */
import {
  bearer,
  jsonHeaders,
  mergedHeaders,
  requestJson,
} from "../../providers/http/provider-request.ts";
import { clamp } from "../durations.ts";
import type {
  ImageAdapter,
  ImageAdapterDeps,
  ImageInstance,
  ImageRequest,
} from "../media-adapter.ts";
import { listedModel } from "../requests/service-answers.ts";
import { adapter } from "./sound-adapter.ts";
import { sendForSound } from "./sound-answers.ts";
import { soundModel } from "./sound-model.ts";
import { namedVoices, parseVoices, withVoices } from "./voices.ts";

const VOICES_PATH = "/v1/tts/voices";
/** For when the service doesn't tell them. */
const KNOWN_VOICES = namedVoices(["eve", "ara", "rex", "sal", "leo"]);
const SLOWEST = 0.7;
const FASTEST = 1.5;

export function createXaiSpeech(instance: ImageInstance, deps: ImageAdapterDeps): ImageAdapter {
  const { baseUrl } = instance;
  const headers = mergedHeaders(instance.headers, bearer(instance));
  return adapter(instance, deps, {
    type: "xai-speech",
    headers,
    healthPath: VOICES_PATH,
    listModels: async (signal) => {
      const url = baseUrl + VOICES_PATH;
      // A failed request counts as an empty answer, so the model is listed even when its voices
      // can't be fetched.
      const answer = await requestJson(deps, instance, url, { headers, signal }).catch(() => []);
      const voices = parseVoices(answer);
      const capabilities = soundModel({
        kinds: ["speech"],
        ...withVoices(voices.length > 0 ? voices : KNOWN_VOICES, "eve"),
        direction: true,
        speed: true,
        maxChars: 60_000,
      });
      const displayName = "Grok voice";
      return [listedModel(instance, "grok-tts", capabilities, "catalog", { displayName })];
    },
    run: (request) =>
      sendForSound(instance, deps, request, `${baseUrl}/v1/tts`, {
        headers: jsonHeaders(instance, bearer(instance)),
        body: bodyOf(request),
      }),
  });
}

function bodyOf({ prompt, audio }: ImageRequest): object {
  // A direction goes in brackets before the words: "calm" and "Hello" become "[calm] Hello". A
  // speed of 2 is sent as 1.5 and one of 0.5 as 0.7; without a speed the field stays undefined.
  return {
    text: audio?.direction ? `[${audio.direction}] ${prompt}` : prompt,
    language: audio?.language ?? "auto",
    voice_id: audio?.voice,
    output_format: { codec: "mp3", sample_rate: 44_100 },
    speed: audio?.speed && clamp(audio.speed, SLOWEST, FASTEST),
  };
}
