/** The results in the order of the items, of which at most so many are worked on at once. */
export async function mapAtMost<Item, Result>(
  atOnce: number,
  items: readonly Item[],
  task: (item: Item) => Promise<Result>,
): Promise<Result[]> {
  const results = new Array<Result>(items.length);
  // All lines take their next item from the same sequence.
  const left = items.entries();
  const line = async () => {
    for (const [place, item] of left) results[place] = await task(item);
  };
  await Promise.all(Array.from({ length: atOnce }, line));
  return results;
}
