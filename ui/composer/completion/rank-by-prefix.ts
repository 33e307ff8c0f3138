/** Names that begin with the query first, then those that hold it elsewhere, each in their order. */
export function rankByPrefix<Item extends { readonly name: string }>(
  items: readonly Item[],
  query: string,
): Item[] {
  const wanted = query.toLowerCase();
  const placeOf = ({ name }: Item) => name.toLowerCase().indexOf(wanted);
  return [
    ...items.filter((item) => placeOf(item) === 0),
    ...items.filter((item) => placeOf(item) > 0),
  ];
}
