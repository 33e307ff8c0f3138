import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import { tooManyAttempts } from "./account-error.ts";

/** Each takes about a tenth of a second. */
const MAX_WAITING = 20;

/**
 * Runs the tries of one key one after another, so that each sees the failures before it. Whoever sends
 * very many isn't listened to, so that a right one doesn't wait behind them.
 */
export class PasswordTries {
  readonly #queue = new KeyedQueue<string>();
  readonly #waiting = new Map<string, number>();

  async run<Result>(key: string, attempt: () => Promise<Result>): Promise<Result> {
    const waiting = this.#waiting.get(key) ?? 0;
    if (waiting >= MAX_WAITING) {
      throw tooManyAttempts();
    }
    this.#waiting.set(key, waiting + 1);
    try {
      return await this.#queue.run(key, attempt);
    } finally {
      const left = (this.#waiting.get(key) ?? 1) - 1;
      if (left > 0) this.#waiting.set(key, left);
      else this.#waiting.delete(key);
    }
  }
}
