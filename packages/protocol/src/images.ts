/**
 * Media: pictures, video clips and sounds. The record names say "image" for all three kinds,
 * since sounds and clips came later and the names are stored in people's settings.
 */
import { z } from "zod";
import { AbsoluteUrl } from "./absolute-url.ts";
import { PersonalProviderId, ProviderId, ProviderStatus } from "./models.ts";

const MediaKind = z.enum(["image", "video", "audio"]);
const positive = z.number().positive();
const atLeastZero = z.number().min(0);
const positiveInt = z.int().positive();
const countFromZero = z.int().min(0);

/** The kind of service a media provider is: each has its own request dialect. */
export const ImageProviderType = z.enum([
  "comfyui",
  "a1111",
  "swarmui",
  "invokeai",
  "openai-images",
  "gemini",
  "chat-images",
  "responses-image",
  "bfl",
  "stability",
  "fal",
  "replicate",
  "huggingface",
  "ideogram",
  "bedrock",
  "mistral-images",
  "openrouter-video",
  "xai-video",
  "openai-speech",
  "elevenlabs",
  "gemini-audio",
  "xai-speech",
  "cartesia",
  "deepgram",
  "fish-audio",
  "minimax-audio",
  "acestep",
]);
export type ImageProviderType = z.infer<typeof ImageProviderType>;

// ---- What a model takes and makes ----

export const ImageSize = z.object({ width: positiveInt, height: positiveInt });
export type ImageSize = z.infer<typeof ImageSize>;

export const ImageSizes = z.discriminatedUnion("kind", [
  /** Any size within bounds; `base` is the side of a square picture of size "medium". */
  z.object({
    kind: z.literal("free"),
    min: positiveInt,
    max: positiveInt,
    multiple: positiveInt,
    base: positiveInt,
  }),
  z.object({ kind: z.literal("fixed"), list: z.array(ImageSize).min(1) }),
  /** The service chooses the pixels. Ratios and classes are written as it writes them, smallest first. */
  z.object({
    kind: z.literal("aspect"),
    ratios: z.array(z.string()).min(1),
    classes: z.array(z.string()),
  }),
]);
export type ImageSizes = z.infer<typeof ImageSizes>;

export const ImageTuning = z.object({
  steps: z.int().min(1).max(200).optional(),
  guidance: z.number().min(0).max(50).optional(),
  sampler: z.string().max(100).optional(),
  scheduler: z.string().max(100).optional(),
});
export type ImageTuning = z.infer<typeof ImageTuning>;

/** The lengths that a video, music or sound-effect model makes, in seconds. */
export const VideoDurations = z.discriminatedUnion("kind", [
  z.object({ kind: z.literal("list"), seconds: z.array(positive).min(1) }),
  z.object({
    kind: z.literal("range"),
    min: positive,
    max: positive,
    step: positive.optional(),
  }),
]);
export type VideoDurations = z.infer<typeof VideoDurations>;

export const VideoCapabilities = z.object({
  durations: VideoDurations,
  defaultSeconds: positive,
  /** The model chooses the length itself: the durations only serve to estimate the cost. */
  fixedLength: z.boolean().optional(),
  /** Absent: a call can't choose the frame rate. */
  fps: z.array(positiveInt).optional(),
  defaultFps: positiveInt.optional(),
  /** From the smallest. Absent: the frame size follows the model's `sizes` alone. */
  resolutions: z.array(z.string()).optional(),
  firstFrame: z.boolean(),
  lastFrame: z.boolean(),
  firstFrameRequired: z.boolean().optional(),
  audio: z.enum(["none", "optional", "always"]),
});
export type VideoCapabilities = z.infer<typeof VideoCapabilities>;

export const AudioKind = z.enum(["speech", "music", "sound"]);
export type AudioKind = z.infer<typeof AudioKind>;

export const AudioVoice = z.object({
  /** What the service is sent to select the voice. */
  id: z.string().min(1).max(200),
  name: z.string().min(1).max(100),
  description: z.string().max(300).optional(),
  languages: z.array(z.string().max(40)).max(100).optional(),
});
export type AudioVoice = z.infer<typeof AudioVoice>;

export const AudioCapabilities = z.object({
  kinds: z.array(AudioKind).min(1),
  /** Absent: no list, and a voice that a call names is passed on unchanged. */
  voices: z.array(AudioVoice).max(2000).optional(),
  defaultVoice: z.string().max(200).optional(),
  /** Speech: takes an instruction for the delivery. */
  direction: z.boolean().optional(),
  /** Speech: absent counts as 1. */
  maxSpeakers: z.int().min(1).max(10).optional(),
  maxChars: positiveInt.optional(),
  speed: z.boolean().optional(),
  /** Music and effects; absent: a call can't choose the length. */
  durations: VideoDurations.optional(),
  defaultSeconds: positive.optional(),
  lyrics: z.boolean().optional(),
  vocals: z.enum(["none", "optional", "always"]).optional(),
  /** Absent: not stated, so a language that a call asks for is passed on. */
  languages: z.array(z.string().max(40)).max(200).optional(),
});
export type AudioCapabilities = z.infer<typeof AudioCapabilities>;

/** A model makes clips or sounds only when both `output` and the record of that kind say so. */
export const ImageCapabilities = z.object({
  /** Absent: pictures. */
  output: MediaKind.optional(),
  video: VideoCapabilities.optional(),
  audio: AudioCapabilities.optional(),
  /** The model family, by which dialects choose request shapes and sampling defaults. */
  family: z.string().max(40),
  promptStyle: z.enum(["natural", "tags"]),
  negativePrompt: z.boolean(),
  sizes: ImageSizes,
  maxCount: z.int().min(1),
  edit: z.boolean(),
  mask: z.boolean(),
  maxReferences: countFromZero,
  /** Absent: a mask leaves room for as many. */
  maxReferencesWithMask: countFromZero.optional(),
  transparent: z.boolean(),
  seed: z.boolean(),
  previews: z.boolean(),
  tunable: z.boolean(),
  defaults: ImageTuning.optional(),
  /** Absent samplers and schedulers: any name is passed on. */
  samplers: z.array(z.string()).optional(),
  schedulers: z.array(z.string()).optional(),
  loras: z.array(z.string()).optional(),
});
export type ImageCapabilities = z.infer<typeof ImageCapabilities>;

// ---- ComfyUI workflows ----

/** One place in a workflow's graph that receives a value. */
export const ImageWorkflowInput = z.object({
  node: z.string().max(40),
  input: z.string().max(100),
});
export type ImageWorkflowInput = z.infer<typeof ImageWorkflowInput>;

export const ImageWorkflow = z.object({
  id: z.string().regex(/^[a-z0-9][a-z0-9-]{0,47}$/),
  name: z.string().min(1).max(100),
  /** In ComfyUI's API form: node key to a node with `class_type` and `inputs`. */
  graph: z.record(z.string(), z.unknown()),
  map: z.object({
    prompt: ImageWorkflowInput,
    negative: ImageWorkflowInput.optional(),
    seed: ImageWorkflowInput.optional(),
    steps: ImageWorkflowInput.optional(),
    guidance: ImageWorkflowInput.optional(),
    sampler: ImageWorkflowInput.optional(),
    scheduler: ImageWorkflowInput.optional(),
    width: ImageWorkflowInput.optional(),
    height: ImageWorkflowInput.optional(),
    count: ImageWorkflowInput.optional(),
    image: ImageWorkflowInput.optional(),
    mask: ImageWorkflowInput.optional(),
    frames: ImageWorkflowInput.optional(),
    fps: ImageWorkflowInput.optional(),
    endImage: ImageWorkflowInput.optional(),
    seconds: ImageWorkflowInput.optional(),
    lyrics: ImageWorkflowInput.optional(),
    /** Key of the node that yields the results: nothing is written there. */
    output: z.string().max(40).optional(),
  }),
  /** An admin's corrections of what the graph tells. */
  capabilities: ImageCapabilities.partial().optional(),
});
export type ImageWorkflow = z.infer<typeof ImageWorkflow>;

/** A workflow file kept on a ComfyUI server. */
export const SavedImageWorkflow = z.object({
  path: z.string(),
  size: z.number().optional(),
  modified: z.number().optional(),
});
export type SavedImageWorkflow = z.infer<typeof SavedImageWorkflow>;

/** Where a workflow is read from: `saved` before `text` before `pngBase64`. */
export const ImageWorkflowSource = z.object({
  text: z
    .string()
    .max(512 * 1024)
    .optional(),
  pngBase64: z
    .string()
    .max(32 * 1024 * 1024)
    .optional(),
  saved: z.string().max(500).optional(),
  providerId: z.string().optional(),
});
export type ImageWorkflowSource = z.infer<typeof ImageWorkflowSource>;

// ---- Providers and their models ----

export const ImageProviderConfig = z.object({
  id: ProviderId,
  type: ImageProviderType,
  /** The preset it was added from; dialects tell services of one type apart by it. */
  preset: z.string().max(40).optional(),
  name: z.string().min(1).max(100),
  baseUrl: AbsoluteUrl,
  /** As stored, a reference to the secret that holds the key. */
  apiKey: z.string().optional(),
  headers: z.record(z.string(), z.string()).default(() => ({})),
  enabled: z.boolean().default(true),
  parallelRequests: z.int().min(1).max(64).optional(),
  /** Id of a text provider on the same GPU, whose queue and memory it shares. */
  sharesGpuWith: z.string().max(48).optional(),
  freeAfterRun: z.boolean().optional(),
  /** Model ids entered by hand, for services that don't list theirs. */
  models: z.array(z.string().min(1).max(200)).max(200).optional(),
  workflows: z.array(ImageWorkflow).max(50).optional(),
});
export type ImageProviderConfig = z.infer<typeof ImageProviderConfig>;

/** A provider to test or save. Here `apiKey` is the key itself; the two other sources come before it. */
export const ImageProviderDraft = ImageProviderConfig.extend({
  apiKeyFromProvider: z.string().optional(),
  apiKeyFromEnv: z.string().optional(),
});
export type ImageProviderDraft = z.infer<typeof ImageProviderDraft>;

export const ImageModelOverride = z.object({
  hidden: z.boolean().optional(),
  displayName: z.string().max(100).optional(),
  favorite: z.boolean().optional(),
  order: z.int().optional(),
  /** Shown to language models that choose among the media models. */
  description: z.string().max(200).optional(),
  tuning: ImageTuning.optional(),
  manual: z.boolean().optional(),
  video: z
    .object({
      seconds: positive.max(600).optional(),
      fps: positiveInt.max(240).optional(),
      resolution: z.string().max(20).optional(),
    })
    .optional(),
  audio: z
    .object({
      voice: z.string().max(200).optional(),
      seconds: positive.max(3600).optional(),
    })
    .optional(),
});
export type ImageModelOverride = z.infer<typeof ImageModelOverride>;

export const ImageModelInfo = z.object({
  ref: z.string(),
  providerId: z.string(),
  modelId: z.string(),
  displayName: z.string(),
  capabilities: ImageCapabilities,
  description: z.string().optional(),
  source: z.enum(["detected", "catalog", "default", "override"]),
  hidden: z.boolean(),
  favorite: z.boolean(),
  order: z.number(),
  /** The computer that runs a person's own media server. */
  personal: z.object({ deviceId: z.string(), deviceName: z.string() }).optional(),
  /** False while that computer isn't connected. */
  available: z.boolean().optional(),
});
export type ImageModelInfo = z.infer<typeof ImageModelInfo>;

/** What a model costs, in US dollars. */
export const ImagePrice = z.object({
  perImage: atLeastZero.optional(),
  /** By the exact size ("1024x1024"), which is looked up first, or by the size class. */
  bySize: z.record(z.string(), atLeastZero).optional(),
  perMegapixel: atLeastZero.optional(),
  perSecond: atLeastZero.optional(),
  /** Per second of video, by resolution. */
  bySecond: z.record(z.string(), atLeastZero).optional(),
  perMillionChars: atLeastZero.optional(),
  /** Per million tokens, as `output`. */
  input: atLeastZero.optional(),
  output: atLeastZero.optional(),
});
export type ImagePrice = z.infer<typeof ImagePrice>;

// ---- Generated items ----

/** One picture, clip or sound that was made. */
export const GeneratedImageMeta = z.object({
  /** The short id by which language models and people name it. */
  id: z.string(),
  blob: z.string(),
  mime: z.string(),
  /** 0 for a sound, as `height`. */
  width: countFromZero,
  height: countFromZero,
  /** For speech, the words spoken. */
  prompt: z.string(),
  revisedPrompt: z.string().optional(),
  negativePrompt: z.string().optional(),
  ref: z.string(),
  modelName: z.string(),
  seed: z.number().optional(),
  durationMs: countFromZero.optional(),
  costUsd: atLeastZero.optional(),
  /** The cost was computed from a price list, not reported by the service. */
  costEstimated: z.boolean().optional(),
  /** Absent: a picture. */
  kind: MediaKind.optional(),
  seconds: atLeastZero.optional(),
  fps: positive.optional(),
  /** The clip has sound. */
  audio: z.boolean().optional(),
  audioKind: AudioKind.optional(),
  voice: z.string().optional(),
  direction: z.string().optional(),
  lyrics: z.string().optional(),
});
export type GeneratedImageMeta = z.infer<typeof GeneratedImageMeta>;

/** The state of a running generation. Each record is complete and replaces the one before it. */
export const ImageProgress = z.object({
  phase: z.enum(["queued", "freeing", "loading", "generating", "finishing"]),
  ahead: countFromZero.optional(),
  step: countFromZero.optional(),
  steps: countFromZero.optional(),
  fraction: z.number().min(0).max(1).optional(),
  etaMs: atLeastZero.optional(),
  kind: MediaKind.optional(),
  audioKind: AudioKind.optional(),
  seconds: positive.optional(),
  width: positiveInt.optional(),
  height: positiveInt.optional(),
  count: positiveInt.optional(),
  preview: z.object({ mime: z.string(), data: z.string().max(400_000) }).optional(),
  /** Sent in the last record, once every item is stored. */
  images: z.array(GeneratedImageMeta).optional(),
});
export type ImageProgress = z.infer<typeof ImageProgress>;

/** One item of a person's media library. */
export const GeneratedImage = GeneratedImageMeta.extend({
  sessionId: z.string().nullable(),
  /** Null when the conversation is gone. */
  sessionTitle: z.string().nullable(),
  sessionMode: z.enum(["chat", "work", "code"]).nullable(),
  createdAt: z.number(),
});
export type GeneratedImage = z.infer<typeof GeneratedImage>;

// ---- A person's own media servers ----

/** The longest JSON text of one workflow's graph on a person's own server. */
export const MAX_PERSONAL_WORKFLOW = 256 * 1024;

export const PersonalImageProviderType = ImageProviderType.extract([
  "comfyui",
  "a1111",
  "swarmui",
  "invokeai",
  "openai-images",
  "openai-speech",
  "fish-audio",
  "acestep",
]);
export type PersonalImageProviderType = z.infer<typeof PersonalImageProviderType>;

export const PersonalImageOptions = ImageProviderConfig.pick({
  parallelRequests: true,
  freeAfterRun: true,
  models: true,
  workflows: true,
});
export type PersonalImageOptions = z.infer<typeof PersonalImageOptions>;

/** A media server on a person's own computer, reached through the desktop app there. */
export const PersonalImageProvider = PersonalImageOptions.extend({
  id: z.string(),
  type: PersonalImageProviderType,
  preset: z.string().optional(),
  name: z.string(),
  /** As seen from its computer. */
  baseUrl: z.string(),
  enabled: z.boolean(),
  deviceId: z.string(),
  deviceName: z.string(),
  online: z.boolean(),
  hasKey: z.boolean(),
  status: ProviderStatus.optional(),
  createdAt: z.number(),
});
export type PersonalImageProvider = z.infer<typeof PersonalImageProvider>;

export const PersonalImageProviderDraft = PersonalImageOptions.extend({
  id: PersonalProviderId,
  type: PersonalImageProviderType,
  preset: z.string().max(40).optional(),
  name: z.string().trim().min(1).max(80),
  baseUrl: AbsoluteUrl.max(2048),
  /** The key itself; absent keeps a stored one. */
  apiKey: z.string().max(10_000).optional(),
  /** Absent: a server being edited keeps its state, a new one is on. */
  enabled: z.boolean().optional(),
  workflows: z
    .array(ImageWorkflow)
    .max(50)
    .refine(
      (workflows) =>
        workflows.every(({ graph }) => JSON.stringify(graph).length <= MAX_PERSONAL_WORKFLOW),
      "A workflow can be at most 256 KB.",
    )
    .optional(),
});
export type PersonalImageProviderDraft = z.infer<typeof PersonalImageProviderDraft>;

/** A media server found answering on its usual local port. */
export const DetectedImageServer = z.object({
  preset: z.string(),
  type: ImageProviderType,
  baseUrl: z.string(),
  label: z.string(),
});
export type DetectedImageServer = z.infer<typeof DetectedImageServer>;

// ---- Short ids ----

export const IMAGE_ID_PREFIX = "img_";
export const VIDEO_ID_PREFIX = "vid_";
export const AUDIO_ID_PREFIX = "aud_";

/** The short id of a stored picture, from the SHA-256 of its file. */
export const imageId = (sha256: string) => IMAGE_ID_PREFIX + sha256.slice(0, 8);
export const videoId = (sha256: string) => VIDEO_ID_PREFIX + sha256.slice(0, 8);
export const audioId = (sha256: string) => AUDIO_ID_PREFIX + sha256.slice(0, 8);
