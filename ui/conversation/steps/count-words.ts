/** "1 file", "3 files". */
export const countLabel = (count: number, noun: string, plural = `${noun}s`): string =>
  `${count} ${count === 1 ? noun : plural}`;

/** One phrase for one, another with the number in place of its `#` for any other count. */
export const countPhrase = (count: number, one: string, several: string): string =>
  count === 1 ? one : several.replace("#", String(count));
