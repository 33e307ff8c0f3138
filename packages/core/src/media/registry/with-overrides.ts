import type {
  ImageCapabilities,
  ImageModelInfo,
  ImageModelOverride,
} from "@velmora/protocol/images";
import type { ListedMediaModel } from "../media-adapter.ts";

/** A model as people see it: what its provider lists, changed by what an admin chose for it. */
export function withOverrides(
  model: ListedMediaModel,
  override: ImageModelOverride = {},
): ImageModelInfo {
  const { displayName, tuning, video, hidden = false, favorite = false, order = 0 } = override;
  const { description: listed, ...rest } = model;
  const description = override.description ?? listed;
  return {
    ...rest,
    displayName: displayName ?? model.displayName,
    ...(description && { description }),
    capabilities: overridden(model.capabilities, override),
    source: displayName || tuning || video ? "override" : model.source,
    hidden,
    favorite,
    order,
  };
}

function overridden(
  capabilities: ImageCapabilities,
  { tuning, video }: ImageModelOverride,
): ImageCapabilities {
  const { seconds, fps } = video ?? {};
  return {
    ...capabilities,
    ...(tuning && { defaults: { ...capabilities.defaults, ...tuning } }),
    ...(capabilities.video && {
      video: {
        ...capabilities.video,
        ...(seconds && { defaultSeconds: seconds }),
        ...(fps && { defaultFps: fps }),
      },
    }),
  };
}
