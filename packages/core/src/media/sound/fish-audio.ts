/*
 * Speaks text through either the hosted service or a server run locally, told apart by the
 * instance's preset. That one choice decides the health path, the list of models, whether voices
 * are asked for, and where model and seed go. A run takes the common fields from `bodyOf`, adds
 * what differs, and sends the result with `sendForSound`.
 */
import type { AudioVoice } from "@velmora/protocol/images";
import { arr, rec, str, strings } from "../../loose-values.ts";
import { bearer, jsonHeaders, requestJson } from "../../providers/http/provider-request.ts";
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
import { distinctVoices, voiceRecord, withVoices } from "./voices.ts";

const HOSTED_MODELS = {
  "s2.1-pro": "Fish Audio S2.1 Pro",
  "s2-pro": "Fish Audio S2 Pro",
  "drama-3": "Fish Audio Drama 3",
};
const LOCAL_MODELS = { "fish-speech": "Fish Speech" };

/** The hosted service, and the server that people run themselves. */
export function createFishAudio(instance: ImageInstance, deps: ImageAdapterDeps): ImageAdapter {
  const { baseUrl } = instance;
  const isLocal = instance.preset === "fish-speech";
  const headers = jsonHeaders(instance, bearer(instance));

  // A failed request leaves no items and so gives an empty list, which keeps the models listed. An
  // entry's `_id` goes before its `id`.
  const accountVoices = async (signal?: AbortSignal): Promise<AudioVoice[]> => {
    const url = `${baseUrl}/model?self=true&page_size=100`;
    const answer = await requestJson(deps, instance, url, { headers, signal }).catch(() => ({}));
    const items = arr(rec(answer).items).map(rec);
    return distinctVoices(
      items.map(({ _id, id, title, description, languages }) =>
        voiceRecord(str(_id) || str(id), {
          name: str(title),
          description: str(description),
          languages: strings(languages),
        }),
      ),
    );
  };

  return adapter(instance, deps, {
    type: "fish-audio",
    headers,
    healthPath: isLocal ? "/v1/health" : "/model?self=true&page_size=1",
    listModels: async (signal) => {
      const audio = { kinds: ["speech" as const], direction: true, speed: true };
      const voices = isLocal ? [] : await accountVoices(signal);
      // Only the local server is offered a seed, to match `run`, which leaves the seed out for the
      // hosted service.
      const capabilities = soundModel({ ...audio, ...withVoices(voices) }, { seed: isLocal });
      return catalogSounds(instance, isLocal ? LOCAL_MODELS : HOSTED_MODELS, capabilities);
    },
    // The hosted service gets the model in a header, since `bodyOf` doesn't put it in the body.
    // For the local server the model isn't sent at all.
    run: (request) =>
      sendForSound(instance, deps, request, `${baseUrl}/v1/tts`, {
        headers: isLocal ? headers : { ...headers, model: request.model },
        body: { ...bodyOf(request), seed: isLocal ? request.seed : undefined },
      }),
  });
}

/** The first generation takes directions in round brackets, and reads aloud what stands in square ones. */
const FIRST_GENERATION = /(?:^|[^a-z\d])s1(?!\d)/i;

function bodyOf({ model, prompt, audio }: ImageRequest): object {
  // The model id is used here just to choose the brackets. "softly" and "Hi" give "(softly) Hi"
  // for `s1` or `my-s1-mini`, but "[softly] Hi" for `s2-pro`. `s10` doesn't count as the first
  // generation, because no digit may follow.
  const [open, close] = FIRST_GENERATION.test(model) ? "()" : "[]";
  return {
    text: audio?.direction ? `${open}${audio.direction}${close} ${prompt}` : prompt,
    format: "mp3",
    reference_id: audio?.voice,
    prosody: audio?.speed && { speed: audio.speed },
  };
}
