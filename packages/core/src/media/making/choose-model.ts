import type { ImageModelInfo } from "@velmora/protocol/images";
import { ImageCallError } from "./image-call-error.ts";

/** The model that the person chose comes first. */
export function chosenFirst(
  models: readonly ImageModelInfo[],
  chosen: string | undefined,
): ImageModelInfo[] {
  return [...models].sort((a, b) => Number(b.ref === chosen) - Number(a.ref === chosen));
}

/**
 * The model that a call names, by its ref, id or display name.
 * @param kind as in "There's no image model"
 */
export function namedModel(
  models: readonly ImageModelInfo[],
  name: string,
  kind: string,
): ImageModelInfo {
  const wanted = name.toLowerCase();
  const found = models.find(({ ref, modelId, displayName }) =>
    [ref, modelId, displayName].some((known) => known.toLowerCase() === wanted),
  );
  if (found) return found;
  const refs = models.map(({ ref }) => ref).join(", ");
  throw new ImageCallError(`There's no ${kind} model "${name}". You can use: ${refs}.`);
}
