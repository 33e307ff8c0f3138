/*
 * Turns text into speech through a hosted service and lists what can be asked of it. One set of
 * headers serves the voice listing, the health check and the speech request. Listing takes the
 * voices from the service, but the models from the fixed table and the instance. A run builds its
 * body with `bodyOf` and hands it to `sendForSound`.
 */
import { bearer, mergedHeaders, requestJson } from "../../providers/http/provider-request.ts";
import { clamp } from "../durations.ts";
import type {
  ImageAdapter,
  ImageAdapterDeps,
  ImageInstance,
  ImageRequest,
} from "../media-adapter.ts";
import { catalogSounds } from "./catalog-sounds.ts";
import { adapter } from "./sound-adapter.ts";
import { sendForSound } from "./sound-answers.ts";
import { soundModel } from "./sound-model.ts";
import { languageCode } from "./spoken-language.ts";
import { parseVoices, withVoices } from "./voices.ts";

const MODELS = { "sonic-3.6": "Sonic 3.6", "sonic-3.5": "Sonic 3.5", "sonic-3": "Sonic 3" };
const SLOWEST = 0.6;
const FASTEST = 1.5;
const VERSION = { "cartesia-version": "2026-08-14" };

export function createCartesia(instance: ImageInstance, deps: ImageAdapterDeps): ImageAdapter {
  const { baseUrl } = instance;
  const json = { "content-type": "application/json" };
  const headers = mergedHeaders(json, instance.headers, VERSION, bearer(instance));
  return adapter(instance, deps, {
    type: "cartesia",
    headers,
    healthPath: "/voices?limit=1",
    listModels: async (signal) => {
      const url = `${baseUrl}/voices?limit=100`;
      // A listing that fails counts as an empty one, so the models still appear.
      const answer = await requestJson(deps, instance, url, { headers, signal }).catch(() => []);
      const voices = withVoices(parseVoices(answer));
      return catalogSounds(
        instance,
        MODELS,
        soundModel({ kinds: ["speech"], ...voices, speed: true }),
      );
    },
    run: (request) =>
      sendForSound(instance, deps, request, `${baseUrl}/tts/bytes`, {
        headers,
        body: bodyOf(request),
      }),
  });
}

/**
 * Options that weren't given come out as undefined, which JSON drops. A speed of 2 is sent as 1.5,
 * and one of 0.5 as 0.6. A language without a known code goes out as it was written.
 */
function bodyOf({ model, prompt, audio }: ImageRequest): object {
  return {
    model_id: model,
    transcript: prompt,
    voice: audio?.voice && { mode: "id", id: audio.voice },
    language: audio?.language && (languageCode(audio.language) ?? audio.language),
    output_format: { container: "mp3", sample_rate: 44_100, bit_rate: 128_000 },
    generation_config: audio?.speed && { speed: clamp(audio.speed, SLOWEST, FASTEST) },
  };
}
