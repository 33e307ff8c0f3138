export interface JustifiedRow {
  readonly height: number;
  /** Of its tiles, in order. */
  readonly widths: readonly number[];
}

/**
 * Lays tiles of these shapes (width by height) into rows that fill the width. The last row keeps the
 * usual height, so that a few tiles aren't blown up.
 */
export function justifiedRows(
  aspects: readonly number[],
  width: number,
  usualHeight: number,
  gap: number,
): JustifiedRow[] {
  const rows: JustifiedRow[] = [];
  let row: number[] = [];
  let sum = 0;
  const close = (height: number) => {
    const widths = row.map((aspect) => Math.floor(aspect * height));
    rows.push({ height: Math.round(height), widths });
    row = [];
    sum = 0;
  };
  for (const aspect of aspects) {
    row.push(aspect);
    sum += aspect;
    const gaps = gap * (row.length - 1);
    if (sum * usualHeight + gaps >= width) close((width - gaps) / sum);
  }
  if (row.length > 0) close(usualHeight);
  return rows;
}
