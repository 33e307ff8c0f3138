/*
 * Keeps the pictures that a job brought and works out what each one cost. For every picture,
 * storeImages gets the bytes through resultBytes, puts them in the blob store, and then records a
 * file and a library entry that both point to that blob. The details it returns, in the order of
 * the input, are what the answer to the model is built from. The cost comes in already worked out
 * by perImageCost and is the same for each picture of a call.
 */
import type { GeneratedImageMeta } from "@velmora/protocol/images";
import { imageId } from "@velmora/protocol/images";
import type { SettingsSchema } from "@velmora/protocol/settings";
import { imageSize } from "../../providers/images/image-header.ts";
import type { GenerateImageInput } from "../../tools/generate-media/generate-image-tool.ts";
import type { ImageFit } from "../making/fit-params.ts";
import { generatedFileName } from "../making/generated-file-name.ts";
import type { MediaDeps, MediaSession } from "../making/maker-deps.ts";
import { storeGenerated } from "../making/store-generated.ts";
import type { MediaSource } from "../media-adapter.ts";
import { listImagePrice } from "../prices/list-prices.ts";
import { imageCost } from "../prices/media-cost.ts";
import type { MediaCost } from "../prices/media-price.ts";
import type { ResolvedImageModel } from "../registry/resolved-image-model.ts";
import { checkImage } from "./check-image.ts";
import type { ImageOutcome, ImageResult } from "./image-job.ts";

/** A call for pictures and what it came to. */
export interface ImageCall {
  readonly input: GenerateImageInput;
  readonly sessionId: string;
  readonly messageId: string;
  readonly callId: string;
  readonly signal: AbortSignal;
  readonly session: MediaSession;
  readonly model: ResolvedImageModel;
  readonly fit: ImageFit;
}

export type StoreDeps = Pick<MediaDeps, "blobs" | "database" | "download" | "files">;

/** Keeps pictures for the conversation and the person's library, in the order in which they came. */
export async function storeImages(
  deps: StoreDeps,
  call: ImageCall,
  images: readonly ImageResult[],
  shared: MediaCost & Pick<GeneratedImageMeta, "durationMs">,
  now: () => number,
): Promise<GeneratedImageMeta[]> {
  const { input, fit, model, session, signal, sessionId, messageId, callId } = call;
  const { userId, temporary: hidden } = session;
  const { info, personal } = model;
  const stored: GeneratedImageMeta[] = [];
  // One at a time, which keeps the order. If a later picture fails, the whole call rejects, but
  // the earlier ones stay stored.
  for (const image of images) {
    const { bytes, mime } = await resultBytes(deps, image, signal, personal?.fetch);
    const { sha256: blob, size } = await deps.blobs.put(bytes, mime);
    // The size read from the bytes goes before the one asked for, as a service may return another.
    // With neither known, the sides are 0.
    const measured = imageSize(bytes);
    // The seed that the service reports for this picture goes before the one that was requested.
    const seed = image.seed ?? fit.seed;
    const { revisedPrompt } = image;
    const { negativePrompt } = fit;
    const meta: GeneratedImageMeta = {
      id: imageId(blob),
      blob,
      mime,
      width: measured?.width ?? fit.width ?? 0,
      height: measured?.height ?? fit.height ?? 0,
      prompt: input.prompt,
      ...(revisedPrompt && { revisedPrompt }),
      ...(negativePrompt && { negativePrompt }),
      ref: info.ref,
      modelName: info.displayName,
      ...(seed !== undefined && { seed }),
      ...shared,
    };
    // "image/png" gives "png"; JPEG is set apart because cutting its type would give "jpeg".
    const extension = mime === "image/jpeg" ? "jpg" : mime.replace("image/", "");
    const name = generatedFileName(input.prompt, { blob, extension, fallback: "image" });
    await deps.files.addGenerated({ name, mime, blob, size, userId, sessionId, messageId });
    // The library entry mixes both views: aspect ratio, size and number of references as they were
    // asked for, quality, tuning and loras as they were fitted. Pictures from a temporary session
    // are marked hidden.
    storeGenerated(deps.database, {
      ...meta,
      ...{ size, userId, sessionId, messageId, callId, hidden },
      params: {
        aspectRatio: input.aspect_ratio,
        size: input.size,
        quality: fit.quality,
        tuning: fit.tuning,
        loras: fit.loras,
        references: input.reference_images?.length ?? 0,
      },
      createdAt: now(),
    });
    stored.push(meta);
  }
  return stored;
}

/** The picture itself, wherever the service left it. */
export async function resultBytes(
  { download }: Pick<MediaDeps, "download">,
  { bytes: given, url }: MediaSource,
  signal: AbortSignal,
  computer?: Parameters<MediaDeps["download"]>[2],
) {
  // Bytes that came with the event are used as they are; the url is fetched only without them.
  const bytes = given ?? (await download(url, signal, computer));
  // The type comes from the bytes, not from what the service says. Bytes that aren't an image,
  // such as "<html>", make this throw.
  return { bytes, mime: checkImage(bytes) };
}

/** What the service says goes before the admin's price, and that before the usual one. */
export function perImageCost(
  { imagePricing }: Pick<SettingsSchema, "imagePricing">,
  { info, personal }: Pick<ResolvedImageModel, "info" | "personal">,
  fit: Pick<ImageFit, "width" | "height" | "sizeClass">,
  { usage, images }: Pick<ImageOutcome, "images" | "usage">,
): MediaCost {
  const { costUsd, input, output } = usage;
  // Must not be 0, as the totals below are divided by it.
  const count = images.length;
  // The service reports one sum for the job: 1 for 4 pictures is 0.25 each.
  if (costUsd !== undefined) return { costUsd: costUsd / count, costEstimated: false };
  // A personal model has no price from the lists, so its cost is known only if the service states
  // it.
  const price = personal ? undefined : (imagePricing[info.ref] ?? listImagePrice(info.modelId));
  if (!price) return {};
  const hasRate = price.input !== undefined || price.output !== undefined;
  if (hasRate && (input !== undefined || output !== undefined)) {
    // Rates are per million: 1000 in at 5 and 4000 out at 40 make 165,000, which is 0.165 for the
    // job and 0.0825 for each of 2 pictures.
    const total = (input ?? 0) * (price.input ?? 0) + (output ?? 0) * (price.output ?? 0);
    return { costUsd: total / 1_000_000 / count, costEstimated: false };
  }
  // Already the price of one picture, so it isn't divided by the count.
  const estimate = imageCost(price, fit);
  return estimate === undefined ? {} : { costUsd: estimate, costEstimated: true };
}
