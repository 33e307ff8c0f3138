import type { ImageInstance, ListedMediaModel } from "../media-adapter.ts";
import { listedModel } from "../requests/service-answers.ts";
import { type CapabilityTable, lookUp } from "./capability-table.ts";

/** For services that don't list their models: those known, and those that somebody typed in. */
export function catalogModels(
  instance: ImageInstance,
  known: readonly string[],
  table: CapabilityTable,
): ListedMediaModel[] {
  return [...new Set([...known, ...instance.models])].map((id) => {
    const source = instance.models.includes(id) ? "default" : "catalog";
    return listedModel(instance, id, lookUp(table, id), source);
  });
}
