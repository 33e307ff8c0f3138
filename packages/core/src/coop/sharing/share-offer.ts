import type { ModelInfo, ProviderType, ShareTerms } from "@velmora/protocol/models";
import type { Price, ProviderConfig } from "@velmora/protocol/settings";
import { OfferedModel } from "./share-messages.ts";
import { type ShareRecord, termsOf } from "./share-record.ts";

export interface ShareOfferDeps {
  readonly provider: (id: string) => LentProvider | undefined;
  readonly models: (providerId: string) => Promise<readonly ModelInfo[]>;
  /** Null for a model whose price nobody knows. */
  readonly price: (model: ModelInfo, type: ProviderType) => Price | null;
  readonly sharerName: () => string;
}

export type LentProvider = Pick<ProviderConfig, "id" | "name" | "type" | "baseUrl" | "enabled">;

/** The models that the share lends now. A spend limit can only be kept for those with a price. */
export async function offeredModels(
  deps: ShareOfferDeps,
  share: Pick<ShareRecord, "providerId" | "models" | "maxCostUsd">,
): Promise<ModelInfo[]> {
  const provider = deps.provider(share.providerId);
  if (!provider?.enabled) return [];
  const models = await deps.models(provider.id);
  return models.filter(
    (model) =>
      !model.hidden &&
      (share.models === null || share.models.includes(model.modelId)) &&
      (share.maxCostUsd === null || deps.price(model, provider.type) !== null),
  );
}

/** What the recipient is told of the share. */
export async function offerOf(deps: ShareOfferDeps, share: ShareRecord) {
  const models = await offeredModels(deps, share);
  return {
    share: shareTerms(deps, share),
    models: models.map((model) => OfferedModel.parse(model)),
  };
}

export function shareTerms(deps: ShareOfferDeps, share: ShareRecord): ShareTerms {
  return termsOf(share, deps.sharerName(), deps.provider(share.providerId)?.name);
}
