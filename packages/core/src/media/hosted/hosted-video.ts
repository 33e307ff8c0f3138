import type { ImageCapabilities, VideoCapabilities } from "@velmora/protocol/images";
import { aspect, HOSTED_DEFAULTS } from "../catalog/capability-table.ts";
import type { ImageEvent } from "../media-adapter.ts";
import { readBody } from "../requests/fetch-guarded.ts";
import type { PaidJob } from "../requests/paid-job.ts";
import { failureOf } from "../requests/service-answers.ts";
import { shortSide } from "../video/fit-video.ts";

/** What is known of a model that makes clips. */
export interface VideoOptions
  extends Pick<
    VideoCapabilities,
    "durations" | "defaultSeconds" | "firstFrame" | "audio" | "fps" | "resolutions"
  > {
  readonly family: string;
  /** As the service spells them. */
  readonly ratios: readonly string[];
  readonly fixedLength?: boolean | undefined;
  readonly defaultFps?: number | undefined;
  readonly lastFrame?: boolean | undefined;
  readonly firstFrameRequired?: boolean | undefined;
  readonly seed?: boolean | undefined;
  readonly negativePrompt?: boolean | undefined;
}

export function hostedVideo(options: VideoOptions): ImageCapabilities {
  const { family, ratios, durations, defaultSeconds, firstFrame, audio, defaultFps } = options;
  const resolutions = sortResolutions(options.resolutions ?? []);
  const fps = options.fps ?? [];
  return {
    ...HOSTED_DEFAULTS,
    family,
    output: "video",
    sizes: aspect(ratios.length > 0 ? ratios : ["16:9"], resolutions),
    seed: options.seed ?? false,
    negativePrompt: options.negativePrompt ?? false,
    video: {
      durations,
      defaultSeconds,
      ...(options.fixedLength && { fixedLength: true }),
      ...(resolutions.length > 0 && { resolutions }),
      ...(fps.length > 0 && { fps: [...fps] }),
      ...(defaultFps && { defaultFps }),
      firstFrame,
      // No model ends on a picture that can't begin with one.
      lastFrame: firstFrame && options.lastFrame === true,
      ...(options.firstFrameRequired && { firstFrameRequired: true }),
      audio,
    },
  };
}

/** From small to large. Names that tell no size keep their order, before the others. */
function sortResolutions(names: readonly string[]): string[] {
  return names.toSorted((a, b) => (shortSide(a) ?? 0) - (shortSide(b) ?? 0));
}

/** The length of a clip for which nobody asked for one. */
export function usualSeconds(lengths: readonly number[]): number {
  const long = lengths.filter((seconds) => seconds >= 5);
  return long.length > 0 ? Math.min(...long) : Math.max(...lengths);
}

/** A finished clip that the service hands out only with the key, and the end of its job. */
export function readClip(job: PaidJob, url: string): Promise<ImageEvent[]> {
  return job.result(url, async (answer) =>
    answer.ok
      ? [
          { type: "video", bytes: await readBody(answer, "video") },
          { type: "finish", reason: "done" },
        ]
      : [await failureOf(job.instance, answer)],
  );
}
