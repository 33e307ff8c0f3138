import { createHash } from "node:crypto";

interface Kept<Adapter> {
  readonly madeFrom: string;
  readonly adapter: Adapter;
}

/**
 * The adapter of each provider, of text or of media. One is kept until what it was made from
 * changes, a secret's value included, since it may know things about its server that take time to
 * learn. Requests that still run on the one before end on it.
 */
export class KeptAdapters<Adapter> {
  readonly #kept = new Map<string, Kept<Adapter>>();

  get(providerId: string, source: unknown, make: () => Adapter): Adapter {
    // Hashed, since the source holds the provider's key.
    const madeFrom = createHash("sha256").update(JSON.stringify(source)).digest("hex");
    const kept = this.#kept.get(providerId);
    if (kept?.madeFrom === madeFrom) return kept.adapter;
    const adapter = make();
    this.#kept.set(providerId, { madeFrom, adapter });
    return adapter;
  }

  forget(providerId: string): void {
    this.#kept.delete(providerId);
  }
}
