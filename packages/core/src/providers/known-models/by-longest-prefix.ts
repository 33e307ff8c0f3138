/**
 * The entry of an id, or of the longest key that the id goes on from after a dash: dated and
 * suffixed model ids belong to the model that they begin with.
 */
export function byLongestPrefix<Entry>(
  table: Readonly<Record<string, Entry>>,
  id: string,
): Entry | undefined {
  if (Object.hasOwn(table, id)) return table[id];
  const [longest] = Object.keys(table)
    .filter((key) => id.startsWith(`${key}-`))
    .sort((a, b) => b.length - a.length);
  return longest === undefined ? undefined : table[longest];
}
