/** No server has so much to say; everybody's requests would wait while its lines are read. */
const MAX_LINES_PER_SECOND = 5_000;

export const FLOODED = "It writes without end, and was cut off.";

/** Tells when something arrives faster than anybody could mean it. */
export class FloodWatch {
  #since = Number.NEGATIVE_INFINITY;
  #lines = 0;

  /** Whether these lines, or those in these bytes, are too many by now. */
  isFlooded(arrived: number | Uint8Array): boolean {
    const now = performance.now();
    if (now - this.#since > 1_000) {
      this.#since = now;
      this.#lines = 0;
    }
    this.#lines += typeof arrived === "number" ? arrived : lineEnds(arrived);
    return this.#lines > MAX_LINES_PER_SECOND;
  }
}

function lineEnds(bytes: Uint8Array): number {
  let count = 0;
  for (let at = bytes.indexOf(10); at !== -1; at = bytes.indexOf(10, at + 1)) count++;
  return count;
}
