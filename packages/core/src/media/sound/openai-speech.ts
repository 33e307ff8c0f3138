/*
 * Builds the adapter through which speech, music and sound effects are asked for. The service's
 * record, looked up by preset, steers fields, formats and the health check, while listing is left
 * to `speechModels` with an `ask` bound to this instance. To generate, a request becomes a path
 * and a body, which are sent from inside `guardImages`.
 */
import {
  bearer,
  jsonHeaders,
  mergedHeaders,
  probe,
  requestJson,
} from "../../providers/http/provider-request.ts";
import type {
  AudioJob,
  ImageAdapter,
  ImageAdapterDeps,
  ImageInstance,
  ImageRequest,
} from "../media-adapter.ts";
import { guardImages } from "../requests/guard-images.ts";
import { speechModels } from "./openai-speech-models.ts";
import { speechService } from "./openai-speech-services.ts";
import { sendForSound } from "./sound-answers.ts";
import { speakerTurns } from "./speaker-turns.ts";

const AZURE_API_VERSION = "2025-04-01-preview";

/** OpenAI's API for speech, and the many services and servers that copy it. */
export function createOpenAiSpeech(instance: ImageInstance, deps: ImageAdapterDeps): ImageAdapter {
  const service = speechService(instance);
  const auth = authOf(instance);
  const headers = jsonHeaders(instance, auth);
  // Used where there is no body to send: for reading lists and for the health probe.
  const readHeaders = mergedHeaders(instance.headers, auth);
  // The default fills in for undefined alone. Azure's null survives it and makes `health` report
  // ok without a request.
  const { healthPath = "/v1/models" } = service;
  return {
    type: "openai-speech",
    listModels: (signal) =>
      speechModels({
        instance,
        service,
        ask: (path, body) => {
          const sent = body ? { method: "POST", headers, body } : { headers: readHeaders };
          return requestJson(deps, instance, instance.baseUrl + path, { ...sent, signal });
        },
      }),
    health: async (signal) =>
      healthPath === null
        ? { ok: true, latencyMs: null, warnings: [] }
        : probe(deps, instance, instance.baseUrl + healthPath, readHeaders, signal),
    generate: (request) =>
      guardImages(request, instance, () => {
        const { path, body } = jobOf(instance, request);
        return sendForSound(instance, deps, request, instance.baseUrl + path, { headers, body });
      }),
  };
}

function authOf(instance: ImageInstance): Record<string, string> {
  const { preset, apiKey } = instance;
  // Without a key, Azure goes through `bearer` like the others.
  return preset === "azure-speech" && apiKey ? { "api-key": apiKey } : bearer(instance);
}

function jobOf(instance: ImageInstance, request: ImageRequest): { path: string; body: object } {
  // A request without `audio` counts as speech with no voice or other wishes set.
  const { model, audio = { kind: "speech" } } = request;
  if (audio.kind !== "speech") {
    return { path: "/v1/sound-generation", body: soundGenerationBody(request, audio) };
  }
  const body = speechBody(instance, request, audio);
  if (instance.preset !== "azure-speech") return { path: "/v1/audio/speech", body };
  const deployment = `/openai/deployments/${encodeURIComponent(model)}`;
  return { path: `${deployment}/audio/speech?api-version=${AZURE_API_VERSION}`, body };
}

function speechBody(instance: ImageInstance, { model, prompt }: ImageRequest, audio: AudioJob) {
  const service = speechService(instance);
  const isOpenRouter = instance.preset === "openrouter-speech";
  // For other services the speakers are dropped, and the prompt goes out whole with the job's
  // single voice.
  const speakers = isOpenRouter ? audio.speakers : undefined;
  const turns =
    speakers &&
    speakerTurns(prompt, speakers).map(({ speaker, text }) => ({ text, voice: speaker.voice }));
  // These give their sound to OpenRouter only as it is.
  const isRaw = isOpenRouter && /^(?:google|heygen)\//i.test(model);
  // With turns, each carries its own voice, so the common one is undefined, and JSON leaves
  // undefined fields out. The same happens to speed, instructions and language where the service
  // doesn't declare them. `added` comes last and would win over a field of the same name.
  return {
    model,
    input: turns ?? prompt,
    [service.voiceField ?? "voice"]: turns ? undefined : audio.voice,
    response_format: isRaw ? "pcm" : service.format,
    speed: service.speed && audio.speed,
    instructions: service.direction && audio.direction,
    language: service.language && audio.language,
    ...service.added,
  };
}

/** LocalAI's way to music and sound effects. */
function soundGenerationBody({ model, prompt }: ImageRequest, audio: AudioJob) {
  // Fields that the job doesn't set are undefined and so drop out of the JSON.
  return {
    model_id: model,
    text: prompt,
    duration_seconds: audio.seconds,
    lyrics: audio.lyrics,
    instrumental: audio.instrumental,
    vocal_language: audio.language,
  };
}
