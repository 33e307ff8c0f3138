/** Files that came with requests of others. Our adapters find them here while the requests run. */
export class LentBlobs {
  readonly #lent = new Map<string, { readonly bytes: Uint8Array; uses: number }>();

  /** Answers how to take them back. Other requests may need some of them longer. */
  lend(blobs: ReadonlyMap<string, Uint8Array>): () => void {
    for (const [sha256, bytes] of blobs) {
      const lent = this.#lent.get(sha256) ?? { bytes, uses: 0 };
      lent.uses++;
      this.#lent.set(sha256, lent);
    }
    return () => {
      for (const sha256 of blobs.keys()) {
        const lent = this.#lent.get(sha256);
        if (lent && --lent.uses === 0) this.#lent.delete(sha256);
      }
    };
  }

  get(sha256: string): Uint8Array | undefined {
    return this.#lent.get(sha256)?.bytes;
  }
}
