import type {
  AudioKind,
  ImageCapabilities,
  ImageModelInfo,
  ImageProviderType,
  ImageTuning,
  ImageWorkflow,
  ImageWorkflowSource,
  SavedImageWorkflow,
} from "@velmora/protocol/images";
import type { MessageError } from "@velmora/protocol/messages";
import type { HttpFetch } from "../http/follow-redirects.ts";
import type { PlanAccess } from "../providers/chatgpt/chatgpt-auth.ts";
import type { HealthResult } from "../providers/model-adapter.ts";
import type { OpenSocket } from "./requests/media-socket.ts";

/** Speaks to one media provider, whatever it makes. May run several jobs at once. */
export interface ImageAdapter {
  readonly type: ImageProviderType;
  listModels(signal?: AbortSignal): Promise<ListedMediaModel[]>;
  /** Fails at most when the signal fires. */
  health(signal?: AbortSignal): Promise<HealthResult>;
  /** One job. It starts when the first event is wanted, and ends with exactly one `finish`. */
  generate(request: ImageRequest): AsyncIterable<ImageEvent>;
  /** Asks the server to unload what it holds on the GPU. */
  free?(signal?: AbortSignal): Promise<void>;
  parseWorkflow?(source: ImageWorkflowSource, signal?: AbortSignal): Promise<ImageWorkflow>;
  savedWorkflows?(signal?: AbortSignal): Promise<SavedImageWorkflow[]>;
}

/** A configured media provider as its dialect sees it: key and headers are the real ones. */
export interface ImageInstance {
  readonly id: string;
  readonly type: ImageProviderType;
  /** The service that the provider was added as: those of one type differ in details. */
  readonly preset?: string;
  /** Every message about the provider calls it so. */
  readonly name: string;
  /** Without slashes at its end. */
  readonly baseUrl: string;
  readonly apiKey?: string;
  readonly headers: Readonly<Record<string, string>>;
  /** Ids that somebody typed in, for services that don't list their models. */
  readonly models: readonly string[];
  readonly workflows: readonly ImageWorkflow[];
}

export interface ImageAdapterDeps {
  /** Stays on the host that it was sent to, and limits the size of answers. */
  readonly fetch: HttpFetch;
  readonly socket?: OpenSocket;
  /** The backend's sign-in to a ChatGPT plan, where it has one. */
  readonly chatgpt?: PlanAccess;
}

/** What a provider tells of a model. The rest of its record comes from the settings. */
export type ListedMediaModel = Omit<
  ImageModelInfo,
  "hidden" | "favorite" | "order" | "personal" | "available"
>;

/** One job, already fitted to what its model takes. Without `video` and `audio` it makes pictures. */
export interface ImageRequest {
  readonly model: string;
  /** For speech, the words to say. */
  readonly prompt: string;
  readonly count: number;
  readonly quality: "draft" | "standard" | "high";
  /** A mask belongs to the first one. */
  readonly references: readonly ImageInput[];
  readonly tuning: ImageTuning;
  readonly loras: readonly LoraChoice[];
  readonly capabilities: ImageCapabilities;
  /** Fires with a `TimeoutError` when the job takes too long, else because somebody stopped it. */
  readonly signal: AbortSignal;
  /** A PNG as large as the first reference: white may change, black must stay. */
  readonly mask?: ImageInput;
  readonly negativePrompt?: string;
  readonly width?: number;
  readonly height?: number;
  readonly aspectRatio?: string;
  readonly sizeClass?: string;
  readonly seed?: number;
  readonly transparent?: true;
  readonly video?: VideoJob;
  readonly audio?: AudioJob;
}

export interface ImageInput {
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly mime: string;
  /** For forms that upload it. */
  readonly name: string;
}

export interface LoraChoice {
  readonly name: string;
  readonly weight: number;
}

export interface VideoJob {
  readonly seconds: number;
  readonly fps?: number;
  readonly resolution?: string;
  /** With a sound track. */
  readonly audio?: boolean;
  readonly firstFrame?: ImageInput;
  readonly lastFrame?: ImageInput;
}

export interface AudioJob {
  readonly kind: AudioKind;
  readonly voice?: string;
  readonly speakers?: readonly { readonly name: string; readonly voice: string }[];
  /** How to speak. */
  readonly direction?: string;
  readonly speed?: number;
  readonly language?: string;
  readonly seconds?: number;
  readonly lyrics?: string;
  readonly instrumental?: true;
}

export type ImageEvent =
  /** Waits for this many other jobs; 0 where the service doesn't say. */
  | { readonly type: "queued"; readonly ahead: number }
  /** `what` in a few words, such as "the model". */
  | { readonly type: "loading"; readonly what?: string }
  | {
      readonly type: "progress";
      readonly step?: number;
      readonly steps?: number;
      /** From 0 to 1. */
      readonly fraction?: number;
      readonly etaMs?: number;
    }
  /** The work so far, in base64. */
  | { readonly type: "preview"; readonly mime: string; readonly data: string }
  | MediaResult
  /** A later value of a field replaces an earlier one. */
  | {
      readonly type: "usage";
      readonly costUsd?: number;
      readonly input?: number;
      readonly output?: number;
    }
  | ImageFinish;

export type MediaResult =
  | (MediaSource & {
      readonly type: "image";
      readonly mime?: string;
      readonly seed?: number;
      /** The prompt as the service reworded it. */
      readonly revisedPrompt?: string;
    })
  | (MediaSource & { readonly type: "video"; readonly seed?: number })
  /** "audio/L16;rate=24000" is raw 16-bit sound of that rate. */
  | (MediaSource & { readonly type: "audio"; readonly mime?: string; readonly seed?: number });

/** A URL is read without the provider's key: a dialect fetches itself what needs it. */
export type MediaSource =
  | { readonly bytes: Uint8Array<ArrayBuffer>; readonly url?: undefined }
  | { readonly url: string; readonly bytes?: undefined };

/** Only `guardImages` says `aborted`. */
export type ImageFinish =
  | { readonly type: "finish"; readonly reason: "done" | "aborted" }
  | {
      readonly type: "finish";
      readonly reason: "error" | "refused";
      readonly error: MessageError;
    };
