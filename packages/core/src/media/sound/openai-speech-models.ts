/*
 * Turns what a speech service tells about its models, or a built-in table for services that don't
 * tell, into entries for the model list. The kind of service picks one route, and ids typed into
 * the instance follow unless already listed. Outside OpenRouter and music, each entry merges the
 * voices found with the features of the table and the service. A failed question about voices
 * costs just the voices, whereas a failed Ollama or OpenRouter model list fails the call.
 */
import type { AudioVoice } from "@velmora/protocol/images";
import { arr, num, rec, str, strings } from "../../loose-values.ts";
import type { ImageInstance, ListedMediaModel } from "../media-adapter.ts";
import { listedModel } from "../requests/service-answers.ts";
import { knownSpeechModels, type SpeechService } from "./openai-speech-services.ts";
import { soundModel } from "./sound-model.ts";
import { distinctVoices, parseVoices, voiceRecord, withVoices } from "./voices.ts";

export interface SpeechAccess {
  readonly instance: ImageInstance;
  readonly service: SpeechService;
  /** Sends the body, where there is one. Fails with the service's own error. */
  readonly ask: (path: string, body?: object) => Promise<unknown>;
}

export async function speechModels(access: SpeechAccess): Promise<ListedMediaModel[]> {
  const { instance, service } = access;
  switch (service.models) {
    case "typed": {
      const voicesOf = await askVoices(access);
      const typed = [...new Set(instance.models)];
      // With nothing typed there is still one entry: `koboldcpp` for the service with that usual
      // model, `tts` for Azure, which sets none.
      const ids = typed.length > 0 ? typed : [service.usualModel ?? "tts"];
      return ids.map((id) => described(access, "default", { id, voices: voicesOf(id) }));
    }
    case "table": {
      const voicesOf = await askVoices(access);
      const known = knownSpeechModels(instance).map(({ id }) =>
        described(access, "catalog", { id, voices: voicesOf(id) }),
      );
      return withTyped(access, known);
    }
    case "ollama":
      return withTyped(access, await ollamaModels(access));
    case "openrouter":
      return withTyped(access, await openRouterModels(access));
    case "v1":
      return withTyped(access, await serverModels(access));
  }
}

/**
 * Listed entries win over typed ids: with `tts-1` and `tts-9` typed for OpenAI, the table's
 * `tts-1` stays and just `tts-9` is added, marked `default`. Typed ids come without voices, so
 * `described` falls back to the service's own.
 */
function withTyped(access: SpeechAccess, listed: readonly ListedMediaModel[]): ListedMediaModel[] {
  const known = new Set(listed.map(({ modelId }) => modelId));
  const others = [...new Set(access.instance.models)].filter((id) => !known.has(id));
  return [...listed, ...others.map((id) => described(access, "default", { id }))];
}

interface FoundModel {
  readonly id: string;
  readonly name?: string | undefined;
  readonly voices?: readonly AudioVoice[] | undefined;
}

function described(
  { instance, service }: SpeechAccess,
  source: "detected" | "catalog" | "default",
  { id, name, voices = [] }: FoundModel,
): ListedMediaModel {
  const known = knownSpeechModels(instance).find((model) => model.id === id);
  // Azure's own names for its deployments are all that tells what they run.
  const takesDirections = instance.preset !== "azure-speech" || /mini-tts/i.test(id);
  // Voices that were found win, then the table's, then those of the service as a whole; an empty
  // list counts as not found. Direction needs the service to support it, after which a table entry
  // decides for itself: `tts-1` gets false, the unknown `tts-9` true, and an Azure deployment
  // named `tts` false.
  const capabilities = soundModel({
    kinds: ["speech"],
    ...withVoices(voices.length > 0 ? voices : (known?.voices ?? service.voices ?? [])),
    direction: service.direction === true && (known ? known.direction === true : takesDirections),
    speed: service.speed === true,
    maxChars: service.maxChars,
  });
  return listedModel(instance, id, capabilities, source, { displayName: name ?? known?.name });
}

type VoicesOf = (modelId: string) => AudioVoice[];

/** None when the service doesn't tell them: its models speak all the same. */
async function askVoices(access: SpeechAccess, modelId?: string): Promise<VoicesOf> {
  const { instance, service, ask } = access;
  if (!service.listsVoices) return () => [];
  if (instance.preset === "mistral-speech") {
    const voices = await mistralVoices(access);
    return () => voices;
  }
  const path = instance.preset === "together-speech" ? "/v1/voices" : "/v1/audio/voices";
  const query = modelId === undefined ? "" : `?model=${encodeURIComponent(modelId)}`;
  // A failure becomes an undefined answer, so that missing voices don't cost the user the model
  // list.
  const answer = await ask(path + query).catch(() => undefined);
  // One model's voices mean nothing to another.
  const ofModel = (id: string) => arr(rec(answer).data).find((entry) => rec(entry).model === id);
  // An entry whose `model` equals the id gives the voices. With no such entry the whole answer is
  // read, so `{ voices: ["af"] }` serves each id alike.
  return (id) => parseVoices(ofModel(id) ?? answer);
}

const MOST_VOICE_PAGES = 10;

async function mistralVoices({ ask }: SpeechAccess): Promise<AudioVoice[]> {
  const voices: (AudioVoice | undefined)[] = [];
  let path = "/v2/audio/voices?page_size=100";
  // The token for a page comes from the page before, so they can't be asked for in parallel. A
  // failed page brings no token and ends the loop with the voices found so far; the limit ends it
  // after 10 requests when a server keeps sending tokens.
  for (let page = 0; page < MOST_VOICE_PAGES; page += 1) {
    const { data, next_page_token } = rec(await ask(path).catch(() => undefined));
    for (const { slug, id, name, description, languages, ...more } of arr(data).map(rec)) {
      // Stands in for a missing description: gender `female`, age 30 and tag `calm` become
      // `female, 30, calm`.
      const traits = [more.gender, more.age, ...arr(more.tags)].map(
        (trait) => str(trait) ?? num(trait),
      );
      // An empty slug gives way to the id too, which `??` would not do.
      voices.push(
        voiceRecord(str(slug) || str(id), {
          name: str(name),
          description: str(description) || traits.filter(Boolean).join(", "),
          languages: strings(languages),
        }),
      );
    }
    const token = str(next_page_token);
    if (!token) break;
    path = `/v2/audio/voices?page_size=100&page_token=${encodeURIComponent(token)}`;
  }
  return distinctVoices(voices);
}

/**
 * Each model costs a request of its own, one after another. The cut comes before the check for
 * speech, so a speech model in place 41 isn't found.
 */
const MOST_OLLAMA_MODELS = 40;

async function ollamaModels(access: SpeechAccess): Promise<ListedMediaModel[]> {
  const { models } = rec(await access.ask("/api/tags"));
  const found: ListedMediaModel[] = [];
  for (const entry of arr(models).slice(0, MOST_OLLAMA_MODELS).map(rec)) {
    const id = str(entry.name) || str(entry.model);
    if (!id) continue;
    // A model whose details can't be read shows no `speech` capability and is skipped, without
    // failing the rest.
    const details = rec(await access.ask("/api/show", { model: id }).catch(() => undefined));
    if (!arr(details.capabilities).includes("speech")) continue;
    found.push(described(access, "detected", { id, voices: parseVoices(details.voices) }));
  }
  return found;
}

async function openRouterModels({ instance, ask }: SpeechAccess): Promise<ListedMediaModel[]> {
  const { data } = rec(await ask("/v1/models?output_modalities=speech"));
  return arr(data).flatMap((entry) => {
    const { id, name, description, supported_voices } = rec(entry);
    if (typeof id !== "string" || !id) return [];
    // The lookahead keeps `s1` from matching longer names such as `s10`, while `s1-mini` still
    // counts as `s1` and gets no second speaker.
    const isDialogue = /^(?:google|fish-audio)\//i.test(id) && !/fish-audio\/s1(?!\w)/i.test(id);
    const capabilities = soundModel({
      kinds: ["speech"],
      ...withVoices(parseVoices(supported_voices)),
      ...{ direction: true, speed: true },
      maxSpeakers: isDialogue ? 2 : undefined,
    });
    return listedModel(instance, id, capabilities, "detected", {
      displayName: str(name) || id,
      description: str(description)?.slice(0, 200),
    });
  });
}

/** For servers that list all kinds of models, without saying which is which. */
const LOOKS_LIKE_SPEECH = new RegExp(
  [
    "tts|speech|voice|kokoro|piper|bark|coqui|chatterbox|orpheus|parler|dia(?!\\w)",
    "kitten|zonos|higgs|fish|voxcpm|sesame|csm|f5",
  ].join("|"),
  "i",
);
const LOOKS_LIKE_MUSIC = /ace-?step|musicgen|stable-?audio|audioldm|yue|riffusion|diffrhythm/i;
const MOST_SERVER_MODELS = 30;

async function serverModels(access: SpeechAccess): Promise<ListedMediaModel[]> {
  const { instance, service } = access;
  const reported = await reportedModels(access);
  // Picked out before speech, so that a model whose name fits both patterns is listed once, as
  // music.
  const music =
    instance.preset === "localai-speech"
      ? reported.filter(({ id }) => LOOKS_LIKE_MUSIC.test(id))
      : [];
  const speech = reported
    .filter((model) => !music.includes(model))
    .filter(({ id }) => service.listsOnlySpeech || LOOKS_LIKE_SPEECH.test(id))
    .slice(0, MOST_SERVER_MODELS);
  // With `once`, the models share this one answer. With `by-model` it stays undefined, and the
  // loop below asks again for each id, up to 30 times.
  const shared = service.listsVoices === "once" ? await askVoices(access) : undefined;
  const voicesOf = async (model: FoundModel) => {
    if (service.listsVoices === "with-models") return model.voices;
    return (shared ?? (await askVoices(access, model.id)))(model.id);
  };
  const listed: ListedMediaModel[] = [];
  for (const model of speech) {
    listed.push(described(access, "detected", { ...model, voices: await voicesOf(model) }));
  }
  return [...listed, ...music.map((model) => musicModel(instance, model))];
}

async function reportedModels({ instance, ask }: SpeechAccess): Promise<FoundModel[]> {
  const query = instance.preset === "speaches" ? "?task=text-to-speech" : "";
  // Whether the server answers at all is for the health check to say.
  const answer = await ask(`/v1/models${query}`).catch(() => []);
  // Takes a bare array as well as `{ data: [...] }`; a failed request gives the empty array from
  // above and so no models.
  const entries = Array.isArray(answer) ? answer : arr(rec(answer).data);
  const models = entries.map(rec).flatMap(({ id: given, name, voices }) => {
    const id = str(given) || str(name);
    return id ? { id, name: str(name) || undefined, voices: parseVoices(voices) } : [];
  });
  // This server lists the same model also under the names that OpenAI has for its own.
  const own = instance.preset === "kokoro" && models.find(({ id }) => id === "kokoro");
  return own ? [own] : models;
}

function musicModel(instance: ImageInstance, { id, name }: FoundModel): ListedMediaModel {
  // By these patterns `yue` takes lyrics and has optional vocals, `musicgen-small` has neither,
  // and `audioldm2` makes sound but no music.
  const sings = /ace-?step|yue/i.test(id);
  const capabilities = soundModel({
    kinds: /audioldm/i.test(id) ? ["sound"] : ["music", "sound"],
    durations: { kind: "range", min: 1, max: 600, step: 1 },
    defaultSeconds: 30,
    lyrics: sings,
    vocals: sings ? "optional" : "none",
  });
  return listedModel(instance, id, capabilities, "detected", { displayName: name });
}
