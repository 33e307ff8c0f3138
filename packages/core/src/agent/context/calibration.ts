export const DEFAULT_CHARS_PER_TOKEN = 4;

/** Whether a provider's count can be that of a text so long; some report only what wasn't cached. */
export function plausible(chars: number, tokens: number): boolean {
  const charsPerToken = chars / tokens;
  return tokens >= 100 && charsPerToken >= 1 && charsPerToken <= 5;
}

/** How many characters one token holds, as learned for each model from its provider's own counts. */
export class Calibration {
  readonly #learned = new Map<string, number>();

  charsPerToken(modelRef: string): number {
    return this.#learned.get(modelRef) ?? DEFAULT_CHARS_PER_TOKEN;
  }

  /** Answers false when the counts can't belong together: then nothing is learned. */
  observe(modelRef: string, chars: number, tokens: number): boolean {
    if (!plausible(chars, tokens)) return false;
    const seen = chars / tokens;
    const before = this.#learned.get(modelRef);
    this.#learned.set(modelRef, before === undefined ? seen : 0.7 * before + 0.3 * seen);
    return true;
  }
}
