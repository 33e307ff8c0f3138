/*
 * Maps each supported kind of media provider to a loader that imports its module on demand, and
 * turns a configured instance into a working adapter. The loader for the instance's type is looked
 * up and awaited, and the factory that it gives is called with the instance and its dependencies.
 * On the way the caller's fetch is replaced by a guarded one, whose size limit depends on the type
 * alone. A dialect therefore gets its limit from here and needs no limit of its own for what goes
 * through that fetch.
 */
import type { ImageProviderType } from "@velmora/protocol/images";
import type { ImageAdapter, ImageAdapterDeps, ImageInstance } from "./media-adapter.ts";
import { guardedImageFetch, MAX_RESPONSE_BYTES } from "./requests/guarded-image-fetch.ts";

type CreateAdapter = (instance: ImageInstance, deps: ImageAdapterDeps) => ImageAdapter;

/** Loads a dialect for the first provider of its kind: most people have none. */
type LoadDialect = () => Promise<CreateAdapter>;

/** How each kind of media provider is spoken to. */
export const DIALECTS: Readonly<Partial<Record<ImageProviderType, LoadDialect>>> = {
  "openai-images": async () => (await import("./hosted/openai-images.ts")).createOpenAiImages,
  gemini: async () => (await import("./hosted/gemini.ts")).createGemini,
  "chat-images": async () => (await import("./hosted/chat-images.ts")).createChatImages,
  "responses-image": async () => (await import("./hosted/responses-image.ts")).createResponsesImage,
  stability: async () => (await import("./hosted/stability.ts")).createStability,
  ideogram: async () => (await import("./hosted/ideogram.ts")).createIdeogram,
  bedrock: async () => (await import("./hosted/bedrock.ts")).createBedrock,
  "mistral-images": async () => (await import("./hosted/mistral-images.ts")).createMistralImages,
  comfyui: async () => (await import("./comfyui/comfyui.ts")).createComfyUi,
  fal: async () => (await import("./hosted-video/fal.ts")).createFal,
  replicate: async () => (await import("./hosted-video/replicate.ts")).createReplicate,
  bfl: async () => (await import("./hosted-video/bfl.ts")).createBfl,
  huggingface: async () => (await import("./hosted/huggingface.ts")).createHuggingFace,
  "openrouter-video": async () =>
    (await import("./hosted-video/openrouter-video.ts")).createOpenRouterVideo,
  "xai-video": async () => (await import("./hosted-video/xai-video.ts")).createXaiVideo,
  "openai-speech": async () => (await import("./sound/openai-speech.ts")).createOpenAiSpeech,
  elevenlabs: async () => (await import("./sound/elevenlabs.ts")).createElevenLabs,
  "gemini-audio": async () => (await import("./sound/gemini-audio.ts")).createGeminiAudio,
  "xai-speech": async () => (await import("./sound/xai-speech.ts")).createXaiSpeech,
  cartesia: async () => (await import("./sound/cartesia.ts")).createCartesia,
  deepgram: async () => (await import("./sound/deepgram.ts")).createDeepgram,
  "fish-audio": async () => (await import("./sound/fish-audio.ts")).createFishAudio,
  "minimax-audio": async () => (await import("./sound/minimax-audio.ts")).createMiniMaxAudio,
  a1111: async () => (await import("./local/a1111.ts")).createA1111,
  swarmui: async () => (await import("./local/swarmui.ts")).createSwarmUi,
  invokeai: async () => (await import("./local/invokeai.ts")).createInvokeAi,
  acestep: async () => (await import("./local/acestep.ts")).createAceStep,
};

/** Those whose answers may hold a clip. */
const VIDEO_DIALECTS: ReadonlySet<ImageProviderType> = new Set([
  "fal",
  "replicate",
  "bfl",
  "gemini",
  "swarmui",
  "comfyui",
  "openrouter-video",
  "xai-video",
]);

/** The largest clip, 512 MiB, written in base64. */
const VIDEO_RESPONSE_BYTES = Math.ceil(1.4 * 536_870_912);

/**
 * Rejects for a type without an entry in the table, which the Partial type allows. A second
 * instance of the same kind reuses the module already imported, but gets its own adapter and its
 * own guarded fetch.
 */
export async function createImageAdapter(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
): Promise<ImageAdapter> {
  const load = DIALECTS[instance.type];
  if (!load) throw new Error(`${instance.name}: this kind of image provider isn't available yet.`);
  const create = await load();
  const fetch = guardedImageFetch(deps.fetch, responseLimit(instance.type));
  // The guarded fetch must come after the spread, or the plain one from the dependencies would
  // win.
  return create(instance, { ...deps, fetch });
}

/**
 * Base64 turns 3 bytes into 4, so 512 MiB become about 716 million characters. The factor 1.4
 * gives 751,619,277 bytes, which leaves some 35 million for the JSON around the clip. A type in
 * the video set gets this limit for its pictures too, since the request isn't looked at.
 */
export function responseLimit(type: ImageProviderType): number {
  return VIDEO_DIALECTS.has(type) ? VIDEO_RESPONSE_BYTES : MAX_RESPONSE_BYTES;
}
