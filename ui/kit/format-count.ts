/**
 * Formats counts with US English digit grouping, through one formatter that calls share.
 */
const grouped = new Intl.NumberFormat("en-US");

/** `1234567` becomes "1,234,567". */
export const formatCount = (count: number) => grouped.format(count);

/** "1 line", "1,200 lines". */
export const formatLineCount = (count: number) =>
  `${formatCount(count)} line${count === 1 ? "" : "s"}`;
