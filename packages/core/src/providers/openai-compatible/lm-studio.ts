import { arr, isRecord, rec, str } from "../../loose-values.ts";

/** An entry of LM Studio's own model list, which tells what a model is for. */
export interface LmStudioModel {
  readonly key: string;
  readonly type: string;
  /** The ids under which it is loaded now. */
  readonly loaded: readonly string[];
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
    const loaded = arr(entry.loaded_instances).flatMap((each) => str(rec(each).id) ?? []);
    if (key !== undefined) list.push({ key, type, loaded });
  }
  return list;
}

export function lmStudioIds(models: readonly LmStudioModel[]): Set<string> {
  return new Set(models.flatMap(({ key, loaded }) => [key, ...loaded]));
}
