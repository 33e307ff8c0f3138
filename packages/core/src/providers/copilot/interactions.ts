import { randomUUID } from "node:crypto";

const MOST_KNOWN = 1000;

/** By a random id, Copilot tells which requests belong to one conversation. */
export class Interactions {
  /** By the conversation that asks. The oldest first. */
  readonly #ids = new Map<string, string>();

  of(owner: string | undefined): string {
    if (owner === undefined) return randomUUID();
    const id = this.#ids.get(owner) ?? randomUUID();
    this.#ids.delete(owner);
    this.#ids.set(owner, id);
    for (const oldest of this.#ids.keys()) {
      if (this.#ids.size <= MOST_KNOWN) break;
      this.#ids.delete(oldest);
    }
    return id;
  }
}
