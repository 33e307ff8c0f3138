/** "1 model", "3 models". */
export const pluralCount = (count: number, noun: string) =>
  `${count} ${noun}${count === 1 ? "" : "s"}`;
