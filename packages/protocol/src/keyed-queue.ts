/**
 * Runs the tasks of one key one after another, and those of different keys side by side.
 * Each caller gets its own outcome: a task that fails doesn't stop the next.
 */
export class KeyedQueue<Key> {
  readonly #last = new Map<Key, Promise<unknown>>();

  run<Result>(key: Key, task: () => Promise<Result>): Promise<Result> {
    const before = this.#last.get(key) ?? Promise.resolve();
    const mine = before.then(task, task);
    this.#last.set(key, mine);
    // Only the newest task clears its key: an older one would let the next start too early.
    const clear = () => {
      if (this.#last.get(key) === mine) this.#last.delete(key);
    };
    mine.then(clear, clear);
    return mine;
  }
}
