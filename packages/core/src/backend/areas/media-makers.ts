/*
 * Builds the three services that make images, videos and audio, each from its own set of
 * dependencies, and describes the common face that a maker shows to a conversation. Nothing is
 * shared between the three here except the services they draw on.
 */
import type { MediaTool } from "../../agent/tool-services.ts";
import { AudioService } from "../../media/audio/audio-service.ts";
import { ImageService } from "../../media/images/image-service.ts";
import type { MediaSession } from "../../media/making/maker-deps.ts";
import { VideoService } from "../../media/video/video-service.ts";
import type { Area } from "../area.ts";
import type { Services } from "../services.ts";
import { audioDependencies, imageDependencies, videoDependencies } from "./media-dependencies.ts";

export interface MediaMakerServices {
  readonly images: ImageService;
  readonly videos: VideoService;
  readonly audio: AudioService;
}

/** Makes one kind of media in conversations. */
export interface MediaMaker extends Pick<MediaTool, "generate"> {
  available(session: MediaSession): Promise<boolean>;
  /** The models that the session can use, in words for its own model. */
  modelList(session: MediaSession): Promise<string>;
}

export const mediaMakers: Area = { build };

/**
 * The dependency builders take the media registry, sessions, settings and others out of services
 * at once, so these must already be there when this runs.
 */
function build(services: Services): MediaMakerServices {
  return {
    images: new ImageService(imageDependencies(services)),
    videos: new VideoService(videoDependencies(services)),
    audio: new AudioService(audioDependencies(services)),
  };
}
