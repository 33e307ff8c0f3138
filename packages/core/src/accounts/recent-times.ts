/** Remembers for each key how often something happened within the last while. */
export class RecentTimes {
  readonly #windowMs: number;
  readonly #now: () => number;
  /** The key with the latest addition stands last. */
  readonly #times = new Map<string, readonly number[]>();

  constructor(windowMs: number, now: () => number) {
    this.#windowMs = windowMs;
    this.#now = now;
  }

  count(key: string): number {
    return this.#recent(key).length;
  }

  add(key: string): void {
    const times = [...this.#recent(key), this.#now()];
    this.#times.delete(key);
    this.#times.set(key, times);
    this.#forgetOld();
  }

  clear(key: string): void {
    this.#times.delete(key);
  }

  #recent(key: string): readonly number[] {
    const now = this.#now();
    // When the clock was set back, what lies ahead of it would count for as long as that.
    const isRecent = (time: number) => time > now - this.#windowMs && time <= now;
    return (this.#times.get(key) ?? []).filter(isRecent);
  }

  #forgetOld(): void {
    for (const key of this.#times.keys()) {
      if (this.count(key) > 0) return;
      this.#times.delete(key);
    }
  }
}
