import { type CapabilityTable, lookUp } from "../catalog/capability-table.ts";
import type { ImageInstance, ListedMediaModel } from "../media-adapter.ts";
import { listedModel } from "./service-answers.ts";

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
