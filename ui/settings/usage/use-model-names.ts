/*
 * Looks up display names for the ids that usage rows carry, among text models, media models and
 * the configured providers.
 */
import { useImageModels } from "../../client/media-queries.ts";
import { useModels } from "../../client/model-queries.ts";
import { useSettings } from "../../client/settings-queries.ts";

export interface ModelNames {
  readonly model: string;
  readonly provider: string;
}

/** Tells how a model and its provider are called; what is gone goes by its id. */
export function useModelNames(): (providerId: string, modelId: string) => ModelNames {
  const { data: models = [] } = useModels();
  const { data: mediaModels = [] } = useImageModels();
  const { settings } = useSettings();
  // Not a hook itself, so a table can call it for each of its rows.
  return (providerId, modelId) => {
    const isIt = (one: { providerId: string; modelId: string }) =>
      one.providerId === providerId && one.modelId === modelId;
    const isProvider = ({ id }: { id: string }) => id === providerId;
    const model = models.find(isIt) ?? mediaModels.find(isIt);
    const provider =
      settings?.providers?.find(isProvider) ?? settings?.imageProviders?.find(isProvider);
    // Each name falls back alone: a removed model can still show its provider's name. Ids also
    // stand in until the lists have loaded.
    return { model: model?.displayName ?? modelId, provider: provider?.name ?? providerId };
  };
}
