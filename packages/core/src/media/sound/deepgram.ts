/*
 * Reads text aloud with a family of voices that the service treats as models. The listing shows a
 * single model, with the voices that `auraVoices` finds in the service's answer or else the
 * built-in ones. A run puts the chosen voice into the address and the text into the body, and
 * `sendForSound` takes it from there.
 */
import type { AudioVoice } from "@velmora/protocol/images";
import { arr, rec, str, strings } from "../../loose-values.ts";
import { jsonHeaders, requestJson } from "../../providers/http/provider-request.ts";
import type { ImageAdapter, ImageAdapterDeps, ImageInstance } from "../media-adapter.ts";
import { listedModel } from "../requests/service-answers.ts";
import { adapter } from "./sound-adapter.ts";
import { sendForSound } from "./sound-answers.ts";
import { soundModel } from "./sound-model.ts";
import { capitalized, distinctVoices, voiceRecord, withVoices } from "./voices.ts";

/**
 * Speaks when a request names no voice. It has to stay a full voice id, because it goes into the
 * address as the model.
 */
const USUAL_VOICE = "aura-2-thalia-en";

/** For when the service doesn't tell them. */
const AURA_VOICES: readonly AudioVoice[] = [
  ...["thalia", "andromeda", "helena", "apollo", "arcas", "aries", "asteria", "athena", "atlas"],
  ...["aurora", "callista", "cora", "cordelia", "delia", "draco", "electra", "harmonia", "hera"],
  ...["hermes", "hyperion", "iris", "janus", "juno", "jupiter", "luna", "mars", "minerva"],
  ...["neptune", "odysseus", "ophelia", "orion", "orpheus", "pandora", "phoebe", "pluto"],
  ...["saturn", "selene", "theia", "vesta", "zeus"],
].map((name) => ({ id: `aura-2-${name}-en`, name: capitalized(name), languages: ["en"] }));

export function createDeepgram(instance: ImageInstance, deps: ImageAdapterDeps): ImageAdapter {
  const { baseUrl, apiKey } = instance;
  const headers = jsonHeaders(instance, apiKey ? { authorization: `Token ${apiKey}` } : {});
  return adapter(instance, deps, {
    type: "deepgram",
    headers,
    healthPath: "/v1/projects",
    listModels: async (signal) => {
      const url = `${baseUrl}/v1/models`;
      // A failed request becomes an empty object, in which `auraVoices` finds nothing, so the
      // built-in voices step in.
      const answer = await requestJson(deps, instance, url, { headers, signal }).catch(() => ({}));
      const voices = auraVoices(answer);
      const capabilities = soundModel({
        kinds: ["speech"],
        ...withVoices(voices.length > 0 ? voices : AURA_VOICES, USUAL_VOICE),
        maxChars: 2000,
      });
      // The id here is for the listing; `run` sends the voice in its place.
      return [listedModel(instance, "aura-2", capabilities, "catalog", { displayName: "Aura 2" })];
    },
    run: (request) => {
      // To this service each voice is a model.
      const model = encodeURIComponent(request.audio?.voice ?? USUAL_VOICE);
      const url = `${baseUrl}/v1/speak?model=${model}&encoding=mp3`;
      return sendForSound(instance, deps, request, url, {
        headers,
        body: { text: request.prompt },
      });
    },
  });
}

/**
 * Keeps the ids that start with `aura-2`, so `aura-2-thalia-en` stays and `aura-asteria-en` goes.
 * The accent is put behind the tags before the cut to four, so an entry with four tags shows no
 * accent.
 */
function auraVoices(answer: unknown): AudioVoice[] {
  const voices = arr(rec(answer).tts).map((entry) => {
    const { canonical_name, name, metadata, languages } = rec(entry);
    const id = str(canonical_name);
    if (!id?.startsWith("aura-2")) return undefined;
    const { tags, accent } = rec(metadata);
    return voiceRecord(id, {
      name: capitalized(str(name) || id),
      description: strings([...arr(tags), accent])
        .slice(0, 4)
        .join(", "),
      languages: strings(languages),
    });
  });
  return distinctVoices(voices);
}
