import type { ImageProviderDraft } from "@velmora/protocol/images";
import type { AppContract } from "@velmora/protocol/rpc/contract";
import { appError, type CallResult } from "@velmora/protocol/rpc/jsonrpc";
import type { MediaTool } from "../../agent/tool-services.ts";
import { ImageService } from "../../media/images/image-service.ts";
import type { MediaSession } from "../../media/maker-deps.ts";
import type { Area } from "../area.ts";
import type { Services } from "../services.ts";
import {
  type AudioServiceDeps,
  audioDependencies,
  imageDependencies,
  type VideoServiceDeps,
  videoDependencies,
} from "./media-dependencies.ts";

export interface MediaMakerServices {
  readonly images: ImageService;
  readonly videos: MediaMaker;
  readonly audio: MediaMaker & SoundTrials;
}

/** Makes one kind of media in conversations. */
export interface MediaMaker extends Pick<MediaTool, "generate"> {
  available(session: MediaSession): Promise<boolean>;
  /** The models that the session can use, in words for its own model. */
  modelList(session: MediaSession): Promise<string>;
}

/** Makes one real sound, so that an admin hears whether a provider works. */
interface SoundTrials {
  trySound(
    draft: ImageProviderDraft,
    modelId?: string,
  ): Promise<CallResult<AppContract, "imageProviders.trySound">>;
}

export const mediaMakers: Area = { build };

function build(services: Services): MediaMakerServices {
  return {
    images: new ImageService(imageDependencies(services)),
    videos: absentMaker(videoDependencies(services)),
    audio: { ...absentMaker(audioDependencies(services)), trySound: unavailable },
  };
}

/** Takes what the real ones will be given. */
function absentMaker(_deps: VideoServiceDeps | AudioServiceDeps): MediaMaker {
  return { available: async () => false, modelList: async () => "", generate: unavailable };
}

async function unavailable(): Promise<never> {
  throw appError("unsupported", "This Velmora can’t make clips or sounds.");
}
