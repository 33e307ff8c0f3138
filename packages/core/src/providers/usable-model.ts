import type { ModelInfo } from "@velmora/protocol/models";

interface Models<Resolved> {
  resolve(ref: string, userId?: string | null): Promise<Resolved>;
  listModels?(userId?: string | null): Promise<readonly ModelInfo[]>;
}

type WithInfo = { readonly info: Pick<ModelInfo, "hidden"> };

/** The refs that the person sees; null when the source keeps no list. */
async function visibleRefs(
  models: Models<unknown>,
  userId: string | null,
): Promise<ReadonlySet<string> | null> {
  const listed = await models.listModels?.(userId);
  return listed ? new Set(listed.filter(({ hidden }) => !hidden).map(({ ref }) => ref)) : null;
}

/** The model, or null when it can't be used. A hidden one is never chosen for anybody. */
export async function usableModel<Resolved extends WithInfo>(
  models: Models<Resolved>,
  ref: string,
  userId: string | null,
  visible?: ReadonlySet<string> | null,
): Promise<Resolved | null> {
  const seen = visible === undefined ? await visibleRefs(models, userId) : visible;
  if (seen && !seen.has(ref)) return null;
  const resolved = await models.resolve(ref, userId).catch(() => null);
  return resolved?.info.hidden ? null : resolved;
}

/** The first model of the list that the person can use. */
export async function firstUsableModel<Resolved extends WithInfo>(
  models: Models<Resolved>,
  refs: readonly (string | null | undefined)[],
  userId: string | null,
): Promise<Resolved | null> {
  const visible = await visibleRefs(models, userId);
  for (const ref of new Set(refs)) {
    const model = ref ? await usableModel(models, ref, userId, visible) : null;
    if (model) return model;
  }
  return null;
}
