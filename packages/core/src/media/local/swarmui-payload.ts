/*
 * Builds the bodies of SwarmUI jobs, one form for pictures and one for clips, around a few shared
 * fields. Pictures travel inside the body as data URLs. Fields that are undefined disappear when
 * the body is turned into JSON, so the server isn't told of settings that nobody chose.
 */
import { dataUrl } from "../../providers/images/data-url.ts";
import type { ImageInput, ImageRequest, VideoJob } from "../media-adapter.ts";
import { editSize } from "../requests/edit-size.ts";
import { FPS } from "./swarmui-models.ts";

/** How far an edit may move from its picture. */
const EDIT_CREATIVITY = 0.6;

const urlOf = ({ mime, bytes }: ImageInput) => dataUrl(mime, bytes);

export function payload(session_id: string, request: ImageRequest): object {
  const { model, count, tuning, loras, mask } = request;
  // Only the first reference is sent, as the picture to start from.
  const [input] = request.references;
  return {
    ...sharedFields(session_id, request),
    images: count,
    model,
    ...editSize(request),
    steps: tuning.steps,
    cfgscale: tuning.guidance,
    sampler: tuning.sampler,
    scheduler: tuning.scheduler,
    ...(loras.length > 0 && {
      loras: loras.map(({ name }) => name).join(","),
      loraweights: loras.map(({ weight }) => weight).join(","),
    }),
    ...(input && { initimage: urlOf(input), initimagecreativity: EDIT_CREATIVITY }),
    maskimage: mask && urlOf(mask),
  };
}

export function swarmVideoPayload(
  session_id: string,
  request: ImageRequest,
  { seconds, fps = FPS, firstFrame, lastFrame }: VideoJob,
  startingModel: string,
): object {
  const { model, width, height } = request;
  // 5 seconds at 24 frames make 120. A very short clip still gets one frame: 0.01 × 24 rounds to
  // 0.
  const frames = Math.max(1, Math.round(seconds * fps));
  // With a first frame, the request's model goes into "videomodel" and "model" holds the one for
  // pictures; without it, the caller passes the clip's model as the starting one.
  return {
    ...sharedFields(session_id, request),
    images: 1,
    model: startingModel,
    ...(width && height && { width, height }),
    videofps: fps,
    videoformat: "h264-mp4",
    ...(firstFrame
      ? {
          videomodel: model,
          videoframes: frames,
          initimage: urlOf(firstFrame),
          initimagecreativity: 0,
          videoendimage: lastFrame && urlOf(lastFrame),
        }
      : { textvideoframes: frames }),
  };
}

function sharedFields(session_id: string, request: ImageRequest): object {
  const { prompt, negativePrompt = "", seed = -1 } = request;
  // The person's own history on the server isn't the place for what is kept here.
  return { session_id, prompt, negativeprompt: negativePrompt, seed, donotsave: true };
}
