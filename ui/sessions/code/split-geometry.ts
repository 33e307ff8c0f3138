const SMALLEST_CELL_PX = 360;

/** Where a divider may stand between two cells that take `pair` of a row. */
export function dividerLimits(rowWidth: number, pair: number): { min: number; max: number } {
  if (rowWidth === 0) return { min: 0.05, max: 0.95 };
  const min = Math.min(0.5, SMALLEST_CELL_PX / Math.max(rowWidth * pair, 1));
  return { min, max: 1 - min };
}

/** Gives the cell at `index` so much of what it and the next one have. */
export function resizeSharePair(shares: readonly number[], index: number, value: number): number[] {
  const pair = (shares[index] ?? 0) + (shares[index + 1] ?? 0);
  return shares.map((share, at) => {
    if (at === index) return pair * value;
    return at === index + 1 ? pair * (1 - value) : share;
  });
}
