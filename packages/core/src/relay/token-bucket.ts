/** Bytes that may be sent now. It fills at a steady rate, and starts full. */
export class TokenBucket {
  readonly #rate: number;
  readonly #capacity: number;
  #tokens: number;
  #filledAt: number;

  /** `rate` is in bytes per second. */
  constructor(rate: number, capacity: number, now: number) {
    this.#rate = rate;
    this.#capacity = capacity;
    this.#tokens = capacity;
    this.#filledAt = now;
  }

  take(bytes: number, now: number): boolean {
    this.#fill(now);
    if (this.#tokens < bytes) return false;
    this.#tokens -= bytes;
    return true;
  }

  /** When so many bytes may be sent. */
  readyAt(bytes: number, now: number): number {
    this.#fill(now);
    const missing = Math.max(0, bytes - this.#tokens);
    return now + Math.ceil((missing * 1000) / this.#rate);
  }

  #fill(now: number): void {
    if (now <= this.#filledAt) return;
    const added = ((now - this.#filledAt) * this.#rate) / 1000;
    this.#tokens = Math.min(this.#capacity, this.#tokens + added);
    this.#filledAt = now;
  }
}
