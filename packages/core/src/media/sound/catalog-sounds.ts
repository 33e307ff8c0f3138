import type { ImageCapabilities } from "@velmora/protocol/images";
import type { ImageInstance, ListedMediaModel } from "../media-adapter.ts";
import { listedModel } from "../requests/service-answers.ts";

/** For services that don't list their models: those known by name, and those that somebody typed in. */
export function catalogSounds(
  instance: ImageInstance,
  known: Readonly<Record<string, string>>,
  capabilities: ImageCapabilities,
): ListedMediaModel[] {
  return [...new Set([...Object.keys(known), ...instance.models])].map((id) => {
    const source = instance.models.includes(id) ? "default" : "catalog";
    return listedModel(instance, id, capabilities, source, { displayName: known[id] });
  });
}
