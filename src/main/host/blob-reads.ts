import type { FromBackend } from "@velmora/protocol/shell-messages";

export interface StoredFile {
  /** The range that was asked for, or the whole file. */
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly mime: string;
  /** Of the whole file. */
  readonly size: number;
}

type Answer = Extract<FromBackend, { kind: "blob" }>;

/** Reads of stored files that the backend hasn't answered yet. */
export class BlobReads {
  readonly #waiting = new Map<number, (file: StoredFile | null) => void>();
  /** Never used again, so that a late answer meets no newer read. */
  #lastId = 0;

  read(ask: (id: number) => void): Promise<StoredFile | null> {
    const id = ++this.#lastId;
    const { promise, resolve } = Promise.withResolvers<StoredFile | null>();
    this.#waiting.set(id, resolve);
    ask(id);
    return promise;
  }

  answered({ id, found, bytes, mime = "", size = 0 }: Answer): void {
    const settle = this.#waiting.get(id);
    this.#waiting.delete(id);
    settle?.(found && bytes ? { bytes: new Uint8Array(bytes), mime, size } : null);
  }

  /** The backend ended: nobody answers any more. */
  lost(): void {
    const waiting = [...this.#waiting.values()];
    this.#waiting.clear();
    for (const settle of waiting) settle(null);
  }
}
