import type { ModelInfo } from "@velmora/protocol/models";
import { useMemo } from "react";
import { useModels } from "./model-queries.ts";
import { useSettings } from "./settings-queries.ts";

/** What text and media models have in common for lists. */
type GroupedModel = Pick<
  ModelInfo,
  "providerId" | "displayName" | "hidden" | "favorite" | "order" | "personal" | "available"
>;

export interface ModelGroup<Model = ModelInfo> {
  /** The provider's id, or `device:` and the id of the person's computer that runs the models. */
  readonly id: string;
  readonly label: string;
  readonly models: readonly Model[];
  /** Nothing in it can be used now. */
  readonly offline: boolean;
}

/** A shared model whose provider can't be reached. */
export const isUnavailableModel = (model: Pick<ModelInfo, "available" | "personal">) =>
  model.available === false && !model.personal;

/** Visible models by where they run, favourites first. */
export function groupModelsByProvider<Model extends GroupedModel>(
  models: readonly Model[],
  providerName: (id: string) => string | undefined,
): ModelGroup<Model>[] {
  const groups = Map.groupBy(
    models.filter(({ hidden }) => !hidden),
    ({ personal, providerId }) => (personal ? `device:${personal.deviceId}` : providerId),
  );
  return [...groups].map(([id, members]) => ({
    id,
    label: members[0]?.personal?.deviceName ?? providerName(id) ?? id,
    models: members.toSorted(
      (a, b) =>
        Number(b.favorite) - Number(a.favorite) ||
        a.order - b.order ||
        a.displayName.localeCompare(b.displayName),
    ),
    offline: members.every(({ available }) => available === false),
  }));
}

/** The models to choose from; `current` stays listed even while it can't be reached. */
export function useModelGroups(current?: string | null): ModelGroup[] {
  const { data: models } = useModels();
  const { settings } = useSettings();
  const providers = settings?.providers;
  return useMemo(() => {
    const listed = (models ?? []).filter(
      (model) => model.ref === current || !isUnavailableModel(model),
    );
    return groupModelsByProvider(listed, (id) => providers?.find((each) => each.id === id)?.name);
  }, [models, providers, current]);
}
