/**
 * Drops later items whose name has come before and keeps the rest in order.
 */
export function firstOfEachName<Named extends { readonly name: string }>(
  list: readonly Named[],
): Named[] {
  const byName = new Map<string, Named>();
  for (const item of list) if (!byName.has(item.name)) byName.set(item.name, item);
  return [...byName.values()];
}
