/*
 * Pairs each tool result with the call that waits for it, through two maps with the tool use id as
 * key: one for results that came before their wait, one for waits still open. Taking an entry
 * removes it, so a result serves one wait.
 */
import type { McpToolResult } from "./tool-bridge.ts";

interface Waiter {
  readonly resolve: (result: McpToolResult) => void;
  readonly reject: (error: Error) => void;
}

/** Brings calls and their results together, by their tool use ids and whichever comes first. */
export class LentResults {
  readonly #early = new Map<string, McpToolResult>();
  readonly #waiters = new Map<string, Waiter>();

  deliver(id: string, result: McpToolResult): void {
    const waiter = this.#waiters.get(id);
    this.#waiters.delete(id);
    if (waiter) waiter.resolve(result);
    else this.#early.set(id, result);
  }

  wait(id: string, signal: AbortSignal): Promise<McpToolResult> {
    const early = this.#early.get(id);
    this.#early.delete(id);
    if (early) return Promise.resolve(early);
    return new Promise((resolve, reject) => {
      const waiter = { resolve, reject };
      this.#waiters.set(id, waiter);
      signal.addEventListener("abort", () => {
        // A later wait under the same id may have taken this one's place, and its entry must stay.
        if (this.#waiters.get(id) === waiter) this.#waiters.delete(id);
        reject(signal.reason);
      });
    });
  }

  /** Ends all waiting. */
  fail(reason: string): void {
    for (const { reject } of this.#waiters.values()) reject(new Error(reason));
    this.#waiters.clear();
  }
}
