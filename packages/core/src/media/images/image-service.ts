/*
 * Turns a model's request for pictures into stored pictures and a text about them. A call picks a
 * model from those the session may use, fits the request to what that model can do, reserves
 * places in the limits, reads the input pictures, and then runs the job, records its cost and
 * stores the result within a server turn. Failures travel as thrown errors, which generate turns
 * into answers for the calling model, while areaNote throws them to its caller. The reservations
 * in the limits are the state that concurrent calls share, so each one must be ended whatever
 * happens.
 */
import { type ImageModelInfo, type ImageProviderDraft, imageId } from "@velmora/protocol/images";
import type { ImagePart } from "@velmora/protocol/messages";
import { refusalIsFinal } from "@velmora/protocol/tool-texts";
import { type Clock, systemClock } from "../../clock.ts";
import type { ToolCallContext, ToolOutput } from "../../tools/agent-tool.ts";
import type { GenerateImageInput } from "../../tools/generate-media/generate-image-tool.ts";
import { answerFailures } from "../making/answer-failures.ts";
import { chosenFirst, namedModel } from "../making/choose-model.ts";
import { ConversationImages } from "../making/conversation-images.ts";
import { fitParams } from "../making/fit-params.ts";
import { ImageCallError } from "../making/image-call-error.ts";
import type { MediaSession, MediaUse, PictureDeps } from "../making/maker-deps.ts";
import { MediaLimits } from "../making/media-limits.ts";
import { ProgressReporter } from "../making/progress-reporter.ts";
import { inServerTurn } from "../making/server-turn.ts";
import { isReachable, usableModels } from "../making/usable-models.ts";
import { MaskError } from "../masks/mask-error.ts";
import { normaliseMask } from "../masks/mask-forms.ts";
import type { ImageInput } from "../media-adapter.ts";
import type { MediaCost } from "../prices/media-price.ts";
import type { ResolvedImageModel } from "../registry/resolved-image-model.ts";
import { type ImageOutcome, runImageJob } from "./image-job.ts";
import { areaNoteText, cannotMask, imageModelList, imagesOutput } from "./image-texts.ts";
import { type ImageCall, perImageCost, storeImages } from "./store-images.ts";
import { tryImage } from "./try-image.ts";

export interface ImageServiceDeps extends PictureDeps {
  /**
   * The cost in use is the total for all the pictures, not the price of one.
   */
  readonly recordUsage: (use: MediaUse & { readonly images: number }) => void;
  readonly clock?: Clock;
}

type Stored = Pick<ImagePart, "blob" | "mime">;

/** Makes and changes pictures in conversations. */
export class ImageService {
  readonly #deps: ImageServiceDeps;
  readonly #clock: Clock;
  /**
   * One instance for the life of the service, so that calls running at once, even in different
   * sessions, draw on the same reservations.
   */
  readonly #limits: MediaLimits;

  constructor(deps: ImageServiceDeps) {
    this.#deps = deps;
    this.#clock = deps.clock ?? systemClock;
    // The function is handed over without its clock, here and further down, so a Clock's now must
    // work when called without `this`.
    this.#limits = new MediaLimits("image", { ...deps, now: this.#clock.now });
  }

  async available(session: MediaSession): Promise<boolean> {
    return (await this.#models(session)).some(isReachable);
  }

  /** The models that the session can use, in words for its own model. */
  async modelList(session: MediaSession): Promise<string> {
    return imageModelList((await this.#models(session)).filter(isReachable));
  }

  /** What goes wrong is told to the model that called; only the person's stop is thrown. */
  generate(input: GenerateImageInput, context: ToolCallContext): Promise<ToolOutput> {
    return answerFailures(context.signal, () => this.#generate(input, context));
  }

  /** What the model is told of an area that the person marked. Fails with a sentence for them. */
  async areaNote(sessionId: string, area: { image: Stored; mask: Stored }): Promise<string> {
    const { blobs, history, session } = this.#deps;
    const facts = await session(sessionId);
    if (!(await this.available(facts))) {
      throw new Error(
        "No image model is available. An admin adds one in Settings › Image providers.",
      );
    }
    const [image, mask] = [imageId(area.image.blob), imageId(area.mask.blob)];
    const images = new ConversationImages(blobs, await history(sessionId));
    // The shaped mask is dropped: the call is made for its check alone, so that a mask that can't
    // be used fails here and not later in generate.
    await shapeMask(mask, await blobs.read(area.mask.blob), await images.input(image));
    return areaNoteText(image, mask, await this.#maskModels(facts));
  }

  tryImage(draft: ImageProviderDraft, modelId?: string) {
    return tryImage(this.#deps, draft, modelId, this.#clock);
  }

  async #generate(input: GenerateImageInput, context: ToolCallContext): Promise<ToolOutput> {
    const { sessionId, messageId, callId, signal } = context;
    // Taken before anything else, so both durations below include the wait for a server turn and
    // the pauses between attempts.
    const start = this.#clock.now();
    const session = await this.#deps.session(sessionId);
    const model = await this.#pick(session, input.model);
    const fit = this.#fit(input, model);
    // This check and the next come before the reservation, so a call that they refuse takes no
    // places in the limits.
    if (input.mask && !input.reference_images?.length) {
      throw new ImageCallError(
        "A mask belongs to an image: put that image's id first in `reference_images`.",
      );
    }
    if (input.mask && !fit.mask) {
      const able = await this.#maskModels(session);
      throw new ImageCallError(cannotMask(model.config.name, model.info, able));
    }
    const call = { input, sessionId, messageId, callId, signal, session, model, fit };
    // Reserves the fitted count, not the one asked for, as the fitted one goes into the request.
    // Nothing that can fail may come between this and the try, or the places would stay taken.
    const reservation = await this.#limits.reserve(
      { sessionId, userId: session.userId, count: fit.count },
      this.#allowance,
    );
    try {
      const { width, height, count } = fit;
      // Unless both sides are known, the reporter is given the count alone.
      const shape = { ...(width && height && { width, height }), count };
      const reporter = new ProgressReporter(context, shape, this.#clock.now);
      // Done ahead of the server turn, so an unknown id or an unusable mask fails before the call
      // takes one.
      const inputs = await this.#inputs(call);
      reporter.tell();
      return await inServerTurn(this.#deps, this.#clock, { ...call, reporter }, async () => {
        const outcome = await this.#run(call, inputs, reporter);
        const durationMs = this.#clock.now() - start;
        // They are paid for, whether they can be kept or not.
        reservation.made(outcome.images.length);
        // Divides by the number of pictures, which #run guarantees is at least 1.
        const cost = perImageCost(this.#deps.settings(), model, fit, outcome);
        this.#recordUsage(call, outcome.images.length, cost, durationMs);
        const facts = { ...cost, durationMs };
        // Throws if a picture can't be kept. The count and the usage row are already written by
        // then and stay.
        const images = await storeImages(this.#deps, call, outcome.images, facts, this.#clock.now);
        reporter.tell({ images });
        const { finish } = outcome;
        // An outcome can hold pictures and still have ended in an error; the error is then told
        // beside them instead of being thrown.
        const error = finish.reason === "error" ? finish.error : undefined;
        const tookMs = this.#clock.now() - start;
        return imagesOutput({ images, error, notes: fit.notes, tookMs });
      });
    } finally {
      // Gives back what was reserved but not made: with 2 reserved and 1 made, 1 is free again. If
      // the job failed before made was called, both are.
      reservation.end();
    }
  }

  /** The person's choice first. */
  async #models({ userId, imageModel }: MediaSession): Promise<ImageModelInfo[]> {
    const { settings, preferred } = this.#deps;
    const { imageGeneration, models } = settings();
    if (!imageGeneration.enabled) return [];
    // A model that doesn't state its output counts as an image model.
    const usable = await usableModels(
      this.#deps,
      userId,
      ({ output = "image" }) => output === "image",
    );
    // The session's own choice goes before the user's preference, and that before the default in
    // the settings. The list may hold models that isReachable rejects, so callers that offer
    // models filter it.
    return chosenFirst(usable, imageModel ?? preferred(userId) ?? models.defaults.image);
  }

  async #maskModels(session: MediaSession): Promise<ImageModelInfo[]> {
    return (await this.#models(session)).filter(
      (model) => isReachable(model) && model.capabilities.edit && model.capabilities.mask,
    );
  }

  async #pick(session: MediaSession, asked: string | undefined): Promise<ResolvedImageModel> {
    const { registry, isAdmin } = this.#deps;
    const models = await this.#models(session);
    const [first] = models;
    if (!first) {
      throw new ImageCallError(
        "No image model is available. An admin adds one in Settings › Media.",
      );
    }
    // A name is looked up only among the session's own models, so asking for one outside them
    // fails. Without a name the first is taken, which is why the order from #models matters.
    const { ref } = asked ? namedModel(models, asked, "image") : first;
    const { userId } = session;
    return registry.resolve(ref, { admin: isAdmin(userId), userId });
  }

  #fit(input: GenerateImageInput, { info }: ResolvedImageModel) {
    // The loras are taken out because fitParams expects them beside the tuning, not within it.
    const { loras, ...tuning } = input.options ?? {};
    const { tuning: adminTuning } = this.#deps.settings().imageModels.overrides[info.ref] ?? {};
    const ask = {
      aspectRatio: input.aspect_ratio,
      size: input.size,
      count: input.count,
      quality: input.quality,
      negativePrompt: input.negative_prompt,
      seed: input.seed,
      transparent: input.transparent,
      references: input.reference_images?.length,
      mask: input.mask !== undefined,
      ...{ tuning, loras },
    };
    return fitParams(info.capabilities, ask, adminTuning);
  }

  /**
   * Asks for the settings anew on each call, so the limits aren't fixed when the service is built.
   */
  get #allowance() {
    const { maxImagesPerTurn, maxImagesPerUserPerDay, maxSpendPerUserPerDayUsd } =
      this.#deps.settings().imageGeneration;
    return {
      perTurn: maxImagesPerTurn,
      perDay: maxImagesPerUserPerDay,
      spendPerDayUsd: maxSpendPerUserPerDayUsd,
    };
  }

  async #inputs({ input, fit, sessionId }: ImageCall): Promise<Inputs> {
    // Ids beyond what the model takes are dropped from the end: three ids with room for 2 leave
    // the first two. The image that a mask belongs to must therefore come first.
    const ids = input.reference_images?.slice(0, fit.references) ?? [];
    if (ids.length === 0) return { references: [] };
    const { blobs, history } = this.#deps;
    const images = new ConversationImages(blobs, await history(sessionId));
    const references = await Promise.all(ids.map((id) => images.input(id)));
    const [first] = references;
    if (!input.mask || !first) return { references };
    const { bytes } = await images.read(input.mask);
    // The mask is shaped to the first reference as it will be sent, so the references have to be
    // loaded before it.
    return { references, mask: await shapeMask(input.mask, bytes, first) };
  }

  /** At least one picture, or an error that says why there is none. */
  async #run(call: ImageCall, inputs: Inputs, reporter: ProgressReporter): Promise<ImageOutcome> {
    const { model, fit, input, signal } = call;
    const { config, info } = model;
    // In a fit, references is a number and mask a flag, while the request needs the pictures
    // themselves from inputs. Left in, the flag would reach the adapter as the mask whenever
    // inputs has none.
    const { notes: _notes, references: _count, mask: _hasMask, ...fitted } = fit;
    const request = {
      model: info.modelId,
      prompt: input.prompt,
      ...fitted,
      ...inputs,
      capabilities: info.capabilities,
      signal,
    };
    const outcome = await runImageJob(model, request, reporter, this.#clock);
    const { finish, images } = outcome;
    // Checked before the pictures are looked at: a stop wins even if some have come. It throws the
    // signal's own reason, not an ImageCallError.
    if (signal.aborted || finish.reason === "aborted") throw signal.reason ?? new Error("Stopped.");
    // Some pictures are a success even when the job ended badly; the caller reads finish for the
    // reason.
    if (images.length > 0) return outcome;
    if (finish.reason === "refused") {
      const message = finish.error.message || `${config.name} refused this.`;
      throw new ImageCallError(message + refusalIsFinal("prompt"));
    }
    const message = finish.reason === "error" ? finish.error.message : "";
    throw new ImageCallError(message || `${config.name} made no image.`);
  }

  #recordUsage(
    { model, session, sessionId }: ImageCall,
    images: number,
    { costUsd, costEstimated = false }: MediaCost,
    durationMs: number,
  ): void {
    const { providerId, modelId } = model.info;
    const { userId, mode } = session;
    this.#deps.recordUsage({
      ...{ providerId, modelId, sessionId, userId, mode, durationMs, images, costEstimated },
      costUsd: costUsd === undefined ? null : costUsd * images,
    });
  }
}

interface Inputs {
  readonly references: readonly ImageInput[];
  readonly mask?: ImageInput;
}

/**
 * Puts the mask's id before a MaskError's message, which must therefore read on from it: "The mask
 * img_… is a picture, not a mask". Other errors pass through unchanged.
 */
async function shapeMask(id: string, bytes: Uint8Array, image: ImageInput): Promise<ImageInput> {
  try {
    return await normaliseMask(bytes, image);
  } catch (error) {
    throw error instanceof MaskError
      ? new ImageCallError(`The mask ${id} ${error.message}`)
      : error;
  }
}
