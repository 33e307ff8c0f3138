/** A copy with the newest first. */
export const byLastUsed = <Folder extends { readonly lastUsedAt: number }>(
  folders: readonly Folder[],
): Folder[] => folders.toSorted((a, b) => b.lastUsedAt - a.lastUsedAt);
