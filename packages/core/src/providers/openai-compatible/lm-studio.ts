import { arr, isRecord, num, rec, str } from "../../loose-values.ts";

/** An entry of LM Studio's own model list, which tells what a model is for. */
export interface LmStudioModel {
  readonly key: string;
  readonly type: string;
  /** The ids under which it is loaded now. */
  readonly loaded: readonly string[];
  readonly vision: boolean;
  /** Of the loaded model, else the longest that it takes. */
  readonly contextLength: number | undefined;
}

/** Null when the answer is no such list: other servers answer anything at its address. */
export function lmStudioModels(answer: unknown): LmStudioModel[] | null {
  const { models } = rec(answer);
  if (!Array.isArray(models)) return null;
  const list: LmStudioModel[] = [];
  for (const entry of models.filter(isRecord)) {
    const type = str(entry.type);
    if (type === undefined) return null;
    const key = str(entry.key) ?? str(entry.id);
    const instances = arr(entry.loaded_instances).map(rec);
    const loaded = instances.flatMap(({ id }) => str(id) ?? []);
    const vision = rec(entry.capabilities).vision === true;
    const contextLength =
      num(rec(instances[0]?.config).context_length) ?? num(entry.max_context_length);
    if (key !== undefined) list.push({ key, type, loaded, vision, contextLength });
  }
  return list;
}

/** An entry of the common list with what LM Studio's own tells; null for a model that doesn't chat. */
export function withLmStudioFacts(entry: unknown, models: readonly LmStudioModel[]): unknown {
  const id = str(rec(entry).id) ?? "";
  const model = models.find(({ key, loaded }) => key === id || loaded.includes(id));
  if (!model) return entry;
  if (model.type === "decision") return null;
  return {
    ...rec(entry),
    context_length: model.contextLength,
    architecture: { input_modalities: model.vision ? ["text", "image"] : ["text"] },
  };
}
