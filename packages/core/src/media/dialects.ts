import type { ImageProviderType } from "@velmora/protocol/images";
import { createComfyUi } from "./comfyui/comfyui.ts";
import { guardedImageFetch, MAX_RESPONSE_BYTES } from "./guarded-image-fetch.ts";
import { createBedrock } from "./hosted/bedrock.ts";
import { createChatImages } from "./hosted/chat-images.ts";
import { createGemini } from "./hosted/gemini.ts";
import { createHuggingFace } from "./hosted/huggingface.ts";
import { createIdeogram } from "./hosted/ideogram.ts";
import { createMistralImages } from "./hosted/mistral-images.ts";
import { createOpenAiImages } from "./hosted/openai-images.ts";
import { createResponsesImage } from "./hosted/responses-image.ts";
import { createStability } from "./hosted/stability.ts";
import { createBfl } from "./hosted-video/bfl.ts";
import { createFal } from "./hosted-video/fal.ts";
import { createOpenRouterVideo } from "./hosted-video/openrouter-video.ts";
import { createReplicate } from "./hosted-video/replicate.ts";
import { createXaiVideo } from "./hosted-video/xai-video.ts";
import { createA1111 } from "./local/a1111.ts";
import { createAceStep } from "./local/acestep.ts";
import { createInvokeAi } from "./local/invokeai.ts";
import { createSwarmUi } from "./local/swarmui.ts";
import type { ImageAdapter, ImageAdapterDeps, ImageInstance } from "./media-adapter.ts";
import { createCartesia } from "./sound/cartesia.ts";
import { createDeepgram } from "./sound/deepgram.ts";
import { createElevenLabs } from "./sound/elevenlabs.ts";
import { createFishAudio } from "./sound/fish-audio.ts";
import { createGeminiAudio } from "./sound/gemini-audio.ts";
import { createMiniMaxAudio } from "./sound/minimax-audio.ts";
import { createOpenAiSpeech } from "./sound/openai-speech.ts";
import { createXaiSpeech } from "./sound/xai-speech.ts";

type CreateAdapter = (instance: ImageInstance, deps: ImageAdapterDeps) => ImageAdapter;

/** How each kind of media provider is spoken to. */
export const DIALECTS: Readonly<Partial<Record<ImageProviderType, CreateAdapter>>> = {
  "openai-images": createOpenAiImages,
  gemini: createGemini,
  "chat-images": createChatImages,
  "responses-image": createResponsesImage,
  stability: createStability,
  ideogram: createIdeogram,
  bedrock: createBedrock,
  "mistral-images": createMistralImages,
  comfyui: createComfyUi,
  fal: createFal,
  replicate: createReplicate,
  bfl: createBfl,
  huggingface: createHuggingFace,
  "openrouter-video": createOpenRouterVideo,
  "xai-video": createXaiVideo,
  "openai-speech": createOpenAiSpeech,
  elevenlabs: createElevenLabs,
  "gemini-audio": createGeminiAudio,
  "xai-speech": createXaiSpeech,
  cartesia: createCartesia,
  deepgram: createDeepgram,
  "fish-audio": createFishAudio,
  "minimax-audio": createMiniMaxAudio,
  a1111: createA1111,
  swarmui: createSwarmUi,
  invokeai: createInvokeAi,
  acestep: createAceStep,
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

export function createImageAdapter(instance: ImageInstance, deps: ImageAdapterDeps): ImageAdapter {
  const create = DIALECTS[instance.type];
  if (!create)
    throw new Error(`${instance.name}: this kind of image provider isn't available yet.`);
  const fetch = guardedImageFetch(deps.fetch, responseLimit(instance.type));
  return create(instance, { ...deps, fetch });
}

export function responseLimit(type: ImageProviderType): number {
  return VIDEO_DIALECTS.has(type) ? VIDEO_RESPONSE_BYTES : MAX_RESPONSE_BYTES;
}
