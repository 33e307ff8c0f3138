/*
 * Runs one generation against a provider draft and returns the stored picture with its size and
 * the time taken. It lists the draft's models, picks one, fits a small size to it, and reads the
 * adapter's events to the end. Unlike a picture made in a conversation, this one is neither
 * counted in limits nor recorded as usage here.
 */
import type { ImageProviderDraft } from "@velmora/protocol/images";
import { systemClock } from "../../clock.ts";
import { imageSize } from "../../providers/images/image-header.ts";
import { fitParams } from "../making/fit-params.ts";
import type { MediaDeps } from "../making/maker-deps.ts";
import type { ImageFinish } from "../media-adapter.ts";
import type { ImageResult } from "./image-job.ts";
import { resultBytes } from "./store-images.ts";

const LISTING_TIMEOUT_MS = 20_000;
const JOB_TIMEOUT_MS = 10 * 60_000;
const PROMPT = "A small red lighthouse on a rocky coast at sunrise, soft watercolor";

/** Makes one small picture, so that an admin sees whether a provider works. Only its file is kept. */
export async function tryImage(
  { registry, blobs, download }: Pick<MediaDeps, "blobs" | "download" | "registry">,
  draft: ImageProviderDraft,
  modelId?: string,
  clock = systemClock,
) {
  const start = clock.now();
  const { adapter } = await registry.draftAdapter(draft);
  // A model that names no output counts as an image model, as it does in ImageService.
  const models = (await adapter.listModels(clock.timeout(LISTING_TIMEOUT_MS))).filter(
    ({ capabilities }) => (capabilities.output ?? "image") === "image",
  );
  // An id that isn't in the list is no error: the first image model is tried instead.
  const model = models.find((each) => each.modelId === modelId) ?? models[0];
  if (!model) throw new Error(`${draft.name} has no image models to try.`);

  const { capabilities } = model;
  const { width, height, aspectRatio, sizeClass, tuning } = fitParams(capabilities, {
    size: "small",
  });
  // Covers the job and the download of its picture together.
  const signal = clock.timeout(JOB_TIMEOUT_MS);
  let image: ImageResult | undefined;
  let finish: ImageFinish | undefined;
  for await (const event of adapter.generate({
    model: model.modelId,
    prompt: PROMPT,
    count: 1,
    quality: "draft",
    references: [],
    loras: [],
    ...{ tuning, capabilities, signal, width, height, aspectRatio, sizeClass },
  })) {
    // The first picture is kept and later ones are ignored, but the loop goes on to reach the
    // finish event.
    if (event.type === "image") image ??= event;
    if (event.type === "finish") finish = event;
  }
  // A finish with an error matters only if no picture came.
  if (!image) {
    const error = finish && "error" in finish ? finish.error.message : undefined;
    throw new Error(error ?? `${draft.name} made no image.`);
  }
  const { bytes, mime } = await resultBytes({ download }, image, signal);
  const { sha256: blob } = await blobs.put(bytes, mime);
  const size = imageSize(bytes) ?? { width: 0, height: 0 };
  return { blob, mime, ...size, durationMs: clock.now() - start };
}
