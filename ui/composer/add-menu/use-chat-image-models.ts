import { isImageModel, useImageModels } from "../../client/media-queries.ts";
import { usePrefs } from "../../client/prefs-queries.ts";
import { useSettings } from "../../client/settings-queries.ts";

/** The models that make pictures, and the one that does unless somebody chooses. */
export function useChatImageModels() {
  const { data: models = [] } = useImageModels();
  const { settings } = useSettings();
  const { prefs } = usePrefs();
  const visible = models.filter((model) => !model.hidden && isImageModel(model));
  const named = (ref: string | null | undefined) => visible.find((model) => model.ref === ref);
  return {
    visible,
    usual: named(prefs?.models.image) ?? named(settings?.models.defaults.image) ?? visible[0],
    /** A choice is offered once there is something to choose from. */
    offered: Boolean(settings?.imageGeneration.enabled) && visible.length > 1,
  };
}
