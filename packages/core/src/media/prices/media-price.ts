import type { GeneratedImageMeta, ImagePrice } from "@velmora/protocol/images";
import type { SettingsSchema } from "@velmora/protocol/settings";
import type { ResolvedImageModel } from "../registry/resolved-image-model.ts";

export type MediaCost = Pick<GeneratedImageMeta, "costUsd" | "costEstimated">;

/**
 * What one clip or sound cost. What the service says goes before the admin's price, and that before
 * the usual one; a person's own server costs nothing.
 */
export function costOfOne(
  { imagePricing }: Pick<SettingsSchema, "imagePricing">,
  { info, personal }: Pick<ResolvedImageModel, "info" | "personal">,
  reported: number | undefined,
  usualPrice: (modelId: string) => ImagePrice | undefined,
  estimate: (price: ImagePrice) => number | undefined,
): MediaCost {
  if (reported !== undefined) return { costUsd: reported, costEstimated: false };
  const price = personal ? undefined : (imagePricing[info.ref] ?? usualPrice(info.modelId));
  const costUsd = price && estimate(price);
  return costUsd === undefined ? {} : { costUsd, costEstimated: true };
}
