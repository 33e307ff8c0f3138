import type { GeneratedImage, ImageProviderDraft } from "@velmora/protocol/images";
import type { AppContract } from "@velmora/protocol/rpc/contract";
import type { CallResult, HandlerInput } from "@velmora/protocol/rpc/jsonrpc";
import { absentServices } from "../../agent/absent-services.ts";
import type { MediaPort } from "../../agent/ports.ts";
import type { MediaTool } from "../../agent/tool-services.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { Area } from "../area.ts";
import type { Services } from "../services.ts";
import { unavailable } from "./media.ts";
import {
  type AudioServiceDeps,
  audioDependencies,
  type ImageServiceDeps,
  imageDependencies,
  type VideoServiceDeps,
  videoDependencies,
} from "./media-dependencies.ts";

export interface MediaMakerServices {
  readonly images: MediaMaker & Pick<MediaPort, "areaNote">;
  readonly videos: MediaMaker;
  readonly audio: MediaMaker;
  readonly mediaTrials: MediaTrials;
  readonly mediaLibrary: MediaLibrary;
}

/** Makes one kind of media in conversations. */
export interface MediaMaker extends Pick<MediaTool, "generate"> {
  available(session: MediaSession): Promise<boolean>;
  /** The models that the session can use, in words for its own model. */
  modelList(session: MediaSession): Promise<string>;
}

export interface MediaSession extends Pick<SessionRow, "userId" | "mode"> {
  readonly temporary: boolean;
  /** The model that the person chose for this session. */
  readonly imageModel?: string;
}

/** Makes one real item, so that an admin sees whether a provider works. */
export interface MediaTrials {
  tryImage(
    draft: ImageProviderDraft,
    modelId?: string,
  ): Promise<CallResult<AppContract, "imageProviders.tryImage">>;
  trySound(
    draft: ImageProviderDraft,
    modelId?: string,
  ): Promise<CallResult<AppContract, "imageProviders.trySound">>;
}

/** What was made for a person. */
export interface MediaLibrary {
  list(
    userId: string,
    page: HandlerInput<AppContract, "generatedImages.list"> & { readonly limit: number },
  ): Promise<{ items: GeneratedImage[]; next: number | null; totalBytes: number }>;
}

export const mediaMakers: Area = { build };

function build(services: Services): MediaMakerServices {
  return {
    images: {
      ...absentMaker(imageDependencies(services)),
      areaNote: absentServices.media.areaNote,
    },
    videos: absentMaker(videoDependencies(services)),
    audio: absentMaker(audioDependencies(services)),
    mediaTrials: { tryImage: unavailable, trySound: unavailable },
    mediaLibrary: { list: async () => ({ items: [], next: null, totalBytes: 0 }) },
  };
}

/** Takes what the real ones will be given. */
function absentMaker(_deps: ImageServiceDeps | VideoServiceDeps | AudioServiceDeps): MediaMaker {
  return { available: async () => false, modelList: async () => "", generate: unavailable };
}
