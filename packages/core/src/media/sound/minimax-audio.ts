/*
 * Turns text into speech through a service that can report a fault inside an answer whose status
 * is good. That is why `faultIn` looks at the body both in the health check and in `generate`.
 * Listing and health ask the same voice endpoint through `askVoices`, with different voice types.
 * A run passes through `guardImages` to `generate`, which checks the status, then the fault, then
 * the sound, and yields either a sound and a finish or one event that tells what went wrong.
 */
import type { AudioVoice } from "@velmora/protocol/images";
import { arr, num, rec, str, strings } from "../../loose-values.ts";
import { bearer, jsonHeaders, requestJson } from "../../providers/http/provider-request.ts";
import type { HealthResult } from "../../providers/model-adapter.ts";
import { classifyError, exceptionError } from "../../providers/provider-errors.ts";
import { redact } from "../../providers/redact.ts";
import { unwell } from "../../providers/unwell.ts";
import type {
  ImageAdapter,
  ImageAdapterDeps,
  ImageEvent,
  ImageInstance,
  ImageRequest,
} from "../media-adapter.ts";
import { guardImages } from "../requests/guard-images.ts";
import { failure, failureOf, noImage, refusal } from "../requests/service-answers.ts";
import { catalogSounds } from "./catalog-sounds.ts";
import { soundModel } from "./sound-model.ts";
import { languageName } from "./spoken-language.ts";
import { distinctVoices, voiceRecord, withVoices } from "./voices.ts";

const MODELS = {
  "speech-2.8-hd": "MiniMax Speech 2.8 HD",
  "speech-2.8-turbo": "MiniMax Speech 2.8 Turbo",
  "speech-2.6-hd": "MiniMax Speech 2.6 HD",
};
const USUAL_VOICE = "English_expressive_narrator";

export function createMiniMaxAudio(instance: ImageInstance, deps: ImageAdapterDeps): ImageAdapter {
  const headers = jsonHeaders(instance, bearer(instance));
  const askVoices = async (voice_type: "all" | "system", signal?: AbortSignal) =>
    rec(
      await requestJson(deps, instance, `${instance.baseUrl}/v1/get_voice`, {
        ...{ method: "POST", headers, body: { voice_type }, signal },
      }),
    );
  return {
    type: "minimax-audio",
    listModels: async (signal) => {
      // If the request fails, the empty object yields no voices and the models are listed all the
      // same.
      const voices = voicesIn(await askVoices("all", signal).catch(() => ({})));
      const audio = { kinds: ["speech" as const], speed: true, maxChars: 10_000 };
      return catalogSounds(instance, MODELS, soundModel({ ...audio, ...withVoices(voices) }));
    },
    health: (signal) => health(instance, () => askVoices("system", signal), signal),
    generate: (request) =>
      guardImages(request, instance, () => generate(instance, deps, request, headers)),
  };
}

/** A fault stands in the answer's body, under a status that says that all is well. */
function faultIn(
  answer: unknown,
): { readonly code: number; readonly message?: string } | undefined {
  const { status_code, status_msg } = rec(rec(answer).base_resp);
  // A missing code counts as 0, and so as no fault. An empty message becomes undefined, so that
  // the callers' own wording takes its place.
  const code = num(status_code) ?? 0;
  return code === 0 ? undefined : { code, message: str(status_msg) || undefined };
}

/** The service has nothing else that tells whether the key is right. */
async function health(
  instance: ImageInstance,
  ask: () => Promise<unknown>,
  signal: AbortSignal | undefined,
): Promise<HealthResult> {
  const start = performance.now();
  try {
    const fault = faultIn(await ask());
    // Taken before the fault is looked at, so that both outcomes carry the time the answer took.
    const latencyMs = Math.round(performance.now() - start);
    if (!fault) return { ok: true, latencyMs, warnings: [] };
    const { code, message = `MiniMax answered with error ${code}.` } = fault;
    return { ok: false, latencyMs, warnings: [], error: redact(message, instance) };
  } catch (cause) {
    // A check that was cancelled throws on, instead of being reported as an unwell service.
    signal?.throwIfAborted();
    return unwell(exceptionError(cause, instance).message);
  }
}

/**
 * Puts cloned and generated voices ahead of the system's own. A group that is missing adds
 * nothing. Descriptions may be lists, which are joined with spaces, or else a single string.
 */
function voicesIn(answer: Readonly<Record<string, unknown>>): AudioVoice[] {
  const { voice_cloning, voice_generation, system_voice } = answer;
  const entries = [voice_cloning, voice_generation, system_voice].flatMap(arr).map(rec);
  return distinctVoices(
    entries.map(({ voice_id, voice_name, description }) =>
      voiceRecord(str(voice_id), {
        name: str(voice_name),
        description: strings(description).join(" ").trim() || str(description),
      }),
    ),
  );
}

/** The code for a text that the service won't say. */
const MINIMAX_SENSITIVE = 1026;

async function* generate(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  request: ImageRequest,
  headers: Readonly<Record<string, string>>,
): AsyncGenerator<ImageEvent, void, undefined> {
  const response = await deps.fetch(`${instance.baseUrl}/v1/t2a_v2`, {
    method: "POST",
    headers,
    body: JSON.stringify(bodyOf(request)),
    signal: request.signal,
  });
  if (!response.ok) {
    yield await failureOf(instance, response);
    return;
  }
  const answer = rec(await response.json());
  // Has to come before the search for sound: otherwise a fault would be reported as an answer
  // without sound, and its code and message would be lost.
  const fault = faultIn(answer);
  if (fault) {
    const { code, message = `error ${code}` } = fault;
    // The one code for a refused text becomes a refusal with the service's message. Other codes go
    // to `classifyError` as text, without an HTTP status, since the status was a good one.
    yield code === MINIMAX_SENSITIVE
      ? refusal(instance, message)
      : failure(classifyError(instance, undefined, String(code), message));
    return;
  }
  const sound = str(rec(answer.data).audio) ?? "";
  // Node's hex decoding stops at the first character that isn't hex and returns what it has, so
  // the whole string is checked beforehand. "494433" becomes three bytes; an empty string fails
  // the check and ends as an answer without sound.
  if (/^[\da-f]+$/i.test(sound)) {
    yield { type: "audio", bytes: new Uint8Array(Buffer.from(sound, "hex")) };
    yield { type: "finish", reason: "done" };
  } else {
    yield noImage(instance, "its answer had no sound");
  }
}

/**
 * `generate` depends on two of these fields: it reads the answer as one JSON object, so `stream`
 * stays false, and it decodes the sound as hex, so `output_format` can't change alone.
 */
function bodyOf({ model, prompt, audio }: ImageRequest): object {
  return {
    model,
    text: prompt,
    stream: false,
    output_format: "hex",
    voice_setting: { voice_id: audio?.voice ?? USUAL_VOICE, speed: audio?.speed },
    audio_setting: { sample_rate: 32_000, bitrate: 128_000, format: "mp3", channel: 1 },
    language_boost: audio?.language && languageBoost(audio.language),
  };
}

/** Those that the service calls otherwise than everybody else. */
const OWN_NAMES: Readonly<Record<string, string>> = {
  Cantonese: "Chinese,Yue",
  "Norwegian Nynorsk": "Nynorsk",
};
/**
 * Matches whole names, so a longer name that merely contains one of these isn't caught.
 */
const NOT_SPOKEN = /^(?:Bangla|Georgian|Gujarati|Kannada|Malayalam|Marathi|Punjabi|Telugu)$/;

/** The service refuses a language that isn't on its list, but can find out by itself. */
function languageBoost(language: string): string {
  // Names that differ are swapped, so "Cantonese" becomes "Chinese,Yue", and others such as
  // "German" go out unchanged. "Georgian", or a language that `languageName` can't name, becomes
  // "auto".
  const name = languageName(language);
  return !name || NOT_SPOKEN.test(name) ? "auto" : (OWN_NAMES[name] ?? name);
}
