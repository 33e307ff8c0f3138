/** Runs the tasks of one path one after another; a task that fails doesn't stop the next. */
export class PathLocks {
  readonly #last = new Map<string, Promise<unknown>>();

  run<Result>(path: string, task: () => Promise<Result>): Promise<Result> {
    const before = this.#last.get(path) ?? Promise.resolve();
    const mine = before.then(task, task);
    this.#last.set(path, mine);
    const clear = () => {
      if (this.#last.get(path) === mine) this.#last.delete(path);
    };
    mine.then(clear, clear);
    return mine;
  }
}
