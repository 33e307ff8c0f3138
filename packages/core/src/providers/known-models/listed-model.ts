/*
 * Joins what an adapter knows of a model with the ids of its provider instance, and works out the
 * prompt tier where none was given.
 */
import { modelRef } from "@velmora/protocol/models";
import type { ListedModel, ProviderInstance } from "../model-adapter.ts";
import { tierFor } from "./prompt-tier.ts";

type KnownModel = Omit<ListedModel, "ref" | "providerId" | "modelId" | "tier"> &
  Partial<Pick<ListedModel, "tier">>;

/** The record of a model from what its adapter learned about it. */
export function listedModel(
  instance: Pick<ProviderInstance, "id" | "type">,
  modelId: string,
  { effortLevels, ...known }: KnownModel,
): ListedModel {
  // The ids come after the spread so that they win. An empty or absent list of levels spreads to
  // nothing, so the key is missing rather than empty.
  return {
    ...known,
    ref: modelRef(instance.id, modelId),
    providerId: instance.id,
    modelId,
    tier: known.tier ?? tierFor(instance.type, modelId),
    ...(effortLevels?.length && { effortLevels }),
  };
}
