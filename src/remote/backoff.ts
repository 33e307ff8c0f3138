const FIRST_MS = 250;
const LONGEST_MS = 10_000;

/** How long to wait before the next attempt, after so many failures in a row. */
export function backoff(failures: number): number {
  return failures === 0 ? 0 : Math.min(LONGEST_MS, FIRST_MS * 2 ** (failures - 1));
}
