/** Shares of a whole: lists of numbers that add up to 1. */

export const equalFractions = (count: number) => Array.from({ length: count }, () => 1 / count);

export function normalizeFractions(fractions: readonly number[]): number[] {
  const sum = fractions.reduce((total, each) => total + each, 0);
  return sum > 0 ? fractions.map((each) => each / sum) : equalFractions(fractions.length);
}

export const clampBetween = (value: number, low: number, high: number) =>
  Math.min(Math.max(value, low), Math.max(low, high));

const at = (list: readonly number[], index: number) => list[index] ?? 0;

/** What two neighbours have together. */
export const pairTotal = (list: readonly number[], index: number) =>
  at(list, index) + at(list, index + 1);

/** The first neighbour's share of what both have. */
export const pairFraction = (list: readonly number[], index: number) =>
  at(list, index) / pairTotal(list, index);

/** Divides what two neighbours have anew. */
export const resizePair = (list: readonly number[], index: number, first: number) =>
  list
    .with(index, pairTotal(list, index) * first)
    .with(index + 1, pairTotal(list, index) * (1 - first));
