const MAX_WAITING = 50;

/** Puts numbered pieces of sound back in order. */
export class ChunkOrder {
  readonly #waiting = new Map<number, Buffer>();
  readonly #take: (chunk: Buffer) => void;
  #next = 0;

  constructor(take: (chunk: Buffer) => void) {
    this.#take = take;
  }

  /** With too many waiting for a missing one, that one is "lost". */
  add(seq: number, chunk: Buffer): "taken" | "repeated" | "lost" {
    if (seq < this.#next) return "repeated";
    this.#waiting.set(seq, chunk);
    if (this.#waiting.size > MAX_WAITING) return "lost";
    let next = this.#waiting.get(this.#next);
    while (next) {
      this.#waiting.delete(this.#next);
      this.#next += 1;
      this.#take(next);
      next = this.#waiting.get(this.#next);
    }
    return "taken";
  }
}
