/*
 * Chooses a model by falling back from the person's own choice for the mode to the server's
 * default and then to the shared models. Usable ones go first; if none is, an unavailable one is
 * still returned.
 */
import type { ModelInfo } from "@velmora/protocol/models";
import type { Mode } from "@velmora/protocol/settings";
import { isUnavailableModel } from "./model-groups.ts";
import { useModels } from "./model-queries.ts";
import { useOwnPrefs } from "./prefs-queries.ts";
import { useSettings } from "./settings-queries.ts";

/** The model with which a new conversation starts. */
export function useDefaultModel(mode: Mode): ModelInfo | undefined {
  const { data: models = [] } = useModels();
  const { settings } = useSettings();
  const own = useOwnPrefs()?.models[mode];
  const defaults = settings?.models.defaults;

  // A ref that is no longer in the list gives undefined, so the choice falls through to the next.
  const listed = (ref: string | null | undefined) => models.find((model) => model.ref === ref);
  const usable = (model: ModelInfo | undefined) =>
    model && !isUnavailableModel(model) ? model : undefined;
  const ownModel = usable(listed(own));
  // A mode without a default of its own takes the one for chat.
  const serverModel = listed(defaults?.[mode] ?? defaults?.chat);
  const shared = models.filter(({ hidden, personal }) => !hidden && !personal);
  return (
    (ownModel?.hidden ? undefined : ownModel) ??
    usable(serverModel) ??
    shared.find((model) => usable(model)) ??
    serverModel ??
    shared[0]
  );
}
