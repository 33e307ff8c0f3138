/*
 * Keeps the split widths in local storage as one object, keyed by the number of cells. Unusable
 * data leads to equal widths, not to an error.
 */
import { equalFractions, normalizeFractions } from "../../code-panes/dock/fractions.ts";

const storageKey = "velmora.splitShares";

/** The stored widths of so many cells, where they are valid. */
export function loadSplitShares(count: number): number[] {
  const shares = readStored()[String(count)];
  // Saving rounds to three places, so three equal cells add up to 0.999. The tolerance lets them
  // pass, and normalizing makes up the difference.
  const isValid =
    Array.isArray(shares) &&
    shares.length === count &&
    shares.every((share) => Number.isFinite(share) && share > 0) &&
    Math.abs(shares.reduce((sum, share) => sum + share, 0) - 1) <= 0.01;
  return isValid ? normalizeFractions(shares) : equalFractions(count);
}

export function saveSplitShares(shares: readonly number[]): void {
  const rounded = shares.map((share) => Number(share.toFixed(3)));
  try {
    // Spreading the stored object first keeps the widths for other counts.
    const all = { ...readStored(), [shares.length]: rounded };
    localStorage.setItem(storageKey, JSON.stringify(all));
  } catch {
    // The widths hold for as long as the page.
  }
}

function readStored(): Record<string, unknown> {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(storageKey) ?? "{}");
    return typeof stored === "object" && stored !== null ? { ...stored } : {};
  } catch {
    // Covers storage that can't be read as well as text that isn't JSON.
    return {};
  }
}
