/*
 * Makes one clip per call for a conversation and tells the calling model how it went. A call picks
 * a model, fits the wish to it, reserves a place within the limits, loads the pictures to start
 * and end on, and then hands over to the shared maker, which gets callbacks for storing and for
 * recording usage. The fit made at the start is used by the request, the progress, the stored
 * facts and the closing notes. The same filtered list of models serves the availability check, the
 * description and the choice.
 */
import type { ImageModelInfo, ImageProgress } from "@velmora/protocol/images";
import { type Clock, systemClock } from "../../clock.ts";
import type { ToolCallContext, ToolOutput } from "../../tools/agent-tool.ts";
import type { GenerateVideoInput } from "../../tools/generate-media/generate-video-tool.ts";
import { parseRatio } from "../image-sizes.ts";
import { answerFailures } from "../making/answer-failures.ts";
import { chosenFirst, namedModel } from "../making/choose-model.ts";
import { ConversationImages } from "../making/conversation-images.ts";
import { ImageCallError } from "../making/image-call-error.ts";
import { makeOne } from "../making/make-one.ts";
import type { MediaSession, MediaUse, PictureDeps } from "../making/maker-deps.ts";
import { MediaLimits } from "../making/media-limits.ts";
import { ProgressReporter } from "../making/progress-reporter.ts";
import { useOfOne } from "../making/store-one.ts";
import { isReachable, usableModels } from "../making/usable-models.ts";
import type { VideoJob } from "../media-adapter.ts";
import type { ResolvedImageModel } from "../registry/resolved-image-model.ts";
import { fitVideo, USUAL_RATIO, type VideoFit } from "./fit-video.ts";
import { storeVideo } from "./store-video.ts";
import { videoModelList, videoOutput } from "./video-texts.ts";

export interface VideoServiceDeps extends PictureDeps {
  readonly recordUsage: (
    use: MediaUse & { readonly videos: number; readonly videoSeconds: number },
  ) => void;
  readonly clock?: Clock;
}

const USUAL_PER_TURN = 2;

/** Makes clips in conversations. */
export class VideoService {
  readonly #deps: VideoServiceDeps;
  readonly #clock: Clock;
  readonly #limits: MediaLimits;

  constructor(deps: VideoServiceDeps) {
    this.#deps = deps;
    this.#clock = deps.clock ?? systemClock;
    // The limits get the same clock as the rest, so a test with its own clock moves both.
    this.#limits = new MediaLimits("video", { ...deps, now: this.#clock.now });
  }

  /**
   * A model that is listed but can't be reached doesn't count here, though it may still be picked
   * by name.
   */
  async available(session: MediaSession): Promise<boolean> {
    return (await this.#models(session)).some(isReachable);
  }

  /** The models that the session can use, in words for its own model. */
  async modelList(session: MediaSession): Promise<string> {
    return videoModelList((await this.#models(session)).filter(isReachable));
  }

  /** What goes wrong is told to the model that called; only the person's stop is thrown. */
  generate(input: GenerateVideoInput, context: ToolCallContext): Promise<ToolOutput> {
    return answerFailures(context.signal, () => this.#generate(input, context));
  }

  async #generate(input: GenerateVideoInput, context: ToolCallContext): Promise<ToolOutput> {
    const { sessionId } = context;
    // Taken before the session is loaded, so the time told at the end includes choosing, waiting
    // for a place and loading pictures.
    const start = this.#clock.now();
    const session = await this.#deps.session(sessionId);
    const { userId } = session;
    const model = await this.#pick(session, input.model);
    // Fitting comes before the reservation, so a wish that fails for want of a picture takes no
    // place in the limits.
    const fit = this.#fit(input, model.info);
    const reservation = await this.#limits.reserve(
      { sessionId, userId, count: 1 },
      this.#allowance,
    );
    // Everything after the reservation is inside the block, so its end is reached when a picture
    // can't be loaded or the making fails, too.
    try {
      const frames = await this.#frames(input, fit, sessionId);
      const reporter = new ProgressReporter(context, shapeOf(fit), this.#clock.now);
      // Tells of the clip before the maker starts, so that its shape can be shown during the wait.
      reporter.tell();
      const call = { ...context, session, model };
      // The clock is optional in the service's dependencies; here it is filled in with the one in
      // use.
      const deps = { ...this.#deps, clock: this.#clock };
      const video = await makeOne(deps, "video", {
        ...{ model, reporter, sessionId, reservation, start },
        request: requestOf(input, fit, frames, context.signal),
        store: (made, durationMs) =>
          storeVideo(deps, call, { input, fit, made }, { durationMs, now: this.#clock.now }),
        recordUsage: (clip) => {
          // A clip without a known length is counted as one video of 0 seconds.
          const { seconds: videoSeconds = 0 } = clip;
          deps.recordUsage({ ...useOfOne(call, clip), videos: 1, videoSeconds });
        },
      });
      return videoOutput(video, fit.notes, this.#clock.now() - start);
    } finally {
      reservation.end();
    }
  }

  /** The person's choice first. */
  async #models({ userId }: MediaSession): Promise<ImageModelInfo[]> {
    const { settings, preferred } = this.#deps;
    const { imageGeneration, models } = settings();
    // The switch for video is compared with false, so a setting that is absent leaves it on. The
    // general switch for images turns video off as well.
    if (!imageGeneration.enabled || imageGeneration.videoEnabled === false) return [];
    const usable = await usableModels(
      this.#deps,
      userId,
      ({ output, video }) => output === "video" && video !== undefined,
    );
    // The person's preference replaces the admin's default instead of being added to it.
    return chosenFirst(usable, preferred(userId) ?? models.defaults.video);
  }

  async #pick(session: MediaSession, asked: string | undefined): Promise<ResolvedImageModel> {
    const { registry, isAdmin } = this.#deps;
    const models = await this.#models(session);
    // With no reachable model, the first one is still taken, so the error below is kept for when
    // there are none at all.
    const usual = models.find(isReachable) ?? models[0];
    if (!usual) {
      throw new ImageCallError(
        "No video model is available. An admin adds one in Settings › Media.",
      );
    }
    // A name is looked up among all the usable models, reachable or not.
    const { ref } = asked ? namedModel(models, asked, "video") : usual;
    const { userId } = session;
    return registry.resolve(ref, { admin: isAdmin(userId), userId });
  }

  #fit(input: GenerateVideoInput, { ref, displayName, capabilities }: ImageModelInfo): VideoFit {
    const { seconds, resolution, audio, fps, seed } = input;
    // The pictures are reduced to yes or no here, as fitting needs only their presence; the ids
    // are looked up later.
    const ask = {
      ...{ seconds, resolution, audio, fps, seed },
      aspectRatio: input.aspect_ratio,
      negativePrompt: input.negative_prompt,
      firstFrame: input.first_frame !== undefined,
      lastFrame: input.last_frame !== undefined,
    };
    const fit = fitVideo(
      capabilities,
      ask,
      this.#deps.settings().imageModels.overrides[ref]?.video,
    );
    // Looks at the fit rather than the input, so a picture that was passed but dropped in fitting
    // counts as missing.
    if (capabilities.video?.firstFrameRequired && !fit.firstFrame) {
      throw new ImageCallError(
        `${displayName} makes video only from a picture. Pass the id of one in first_frame, or choose another model.`,
      );
    }
    return fit;
  }

  /**
   * Read from the settings on each use, so a changed limit applies to the next clip. Only the
   * number per turn has a fallback here; the daily limits may be undefined.
   */
  get #allowance() {
    const { maxVideosPerTurn, maxVideosPerUserPerDay, maxVideoSpendPerUserPerDayUsd } =
      this.#deps.settings().imageGeneration;
    return {
      perTurn: maxVideosPerTurn ?? USUAL_PER_TURN,
      perDay: maxVideosPerUserPerDay,
      spendPerDayUsd: maxVideoSpendPerUserPerDayUsd,
    };
  }

  async #frames(
    { first_frame: first, last_frame: last }: GenerateVideoInput,
    fit: VideoFit,
    sessionId: string,
  ): Promise<Frames> {
    // Without a first frame nothing is loaded, not even the history. A last frame alone is
    // therefore never sent.
    if (!fit.firstFrame || !first) return {};
    const { blobs, history } = this.#deps;
    const images = new ConversationImages(blobs, await history(sessionId));
    const firstFrame = await images.input(first, "frame");
    // Follows the fit, so a last frame that the model can't take isn't loaded either.
    if (!fit.lastFrame || !last) return { firstFrame };
    return { firstFrame, lastFrame: await images.input(last, "frame") };
  }
}

type Frames = Pick<VideoJob, "firstFrame" | "lastFrame">;

function requestOf(
  { prompt }: GenerateVideoInput,
  fit: VideoFit,
  frames: Frames,
  signal: AbortSignal,
) {
  // The size and shape go at the top level, as for pictures, while whatever concerns only clips
  // goes under `video` with the frames.
  const { width, height, aspectRatio, sizeClass, negativePrompt, seed } = fit;
  const { seconds, fps, resolution, audio } = fit;
  return {
    ...{ prompt, signal, width, height, aspectRatio, sizeClass, negativePrompt, seed },
    video: { seconds, fps, resolution, audio, ...frames },
  };
}

/** What the person sees before there is a clip: for some models, only its shape is known. */
function shapeOf({ seconds, width, height, aspectRatio }: VideoFit): Omit<ImageProgress, "phase"> {
  // A missing or unreadable ratio falls back to the usual one; the 1 is there for the type, should
  // that one not parse.
  const ratio = parseRatio(aspectRatio) ?? parseRatio(USUAL_RATIO) ?? 1;
  // Without pixels, the height is set to 1000 and the width follows the ratio: 16:9 gives 1778 by
  // 1000. The width is kept at 1 or more, so a very narrow ratio can't round to 0.
  const frame =
    width && height
      ? { width, height }
      : { width: Math.max(1, Math.round(ratio * 1000)), height: 1000 };
  return { kind: "video", seconds, count: 1, ...frame };
}
