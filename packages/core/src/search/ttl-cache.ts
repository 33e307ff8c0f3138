/** Keeps values for a while, and no more than so many: the one not used for longest goes first. */
export class TtlCache<Value> {
  /** The least recently used first. */
  readonly #entries = new Map<string, { readonly value: Value; readonly until: number }>();
  readonly #max: number;

  constructor(max = 200) {
    this.#max = max;
  }

  get(key: string, now: number): Value | undefined {
    const entry = this.#entries.get(key);
    this.#entries.delete(key);
    if (!entry || entry.until <= now) return undefined;
    this.#entries.set(key, entry);
    return entry.value;
  }

  set(key: string, value: Value, ttlMs: number, now: number): void {
    this.#entries.delete(key);
    this.#entries.set(key, { value, until: now + ttlMs });
    for (const oldest of this.#entries.keys()) {
      if (this.#entries.size <= this.#max) return;
      this.#entries.delete(oldest);
    }
  }
}
