import { createHash } from "node:crypto";
import type { AdapterDeps } from "../model-adapter.ts";
import { MB } from "./fit-image.ts";

/**
 * Files that exist only for an adapter's requests, in front of the stored ones. Like those they are
 * named by their SHA-256, so whoever passes a request on can name and check them in the same way.
 */
export class BlobOverlay {
  readonly #readStored: AdapterDeps["readBlob"];
  readonly #cap: number;
  /** The oldest first. */
  readonly #copies = new Map<string, Uint8Array>();
  #totalBytes = 0;

  constructor(readStored: AdapterDeps["readBlob"], cap = 128 * MB) {
    this.#readStored = readStored;
    this.#cap = cap;
  }

  readonly read: AdapterDeps["readBlob"] = async (name) =>
    this.#copies.get(name) ?? this.#readStored(name);

  /** Answers the name by which the copy is read, until newer ones take its room. */
  add(bytes: Uint8Array): string {
    const name = createHash("sha256").update(bytes).digest("hex");
    if (this.#copies.delete(name)) this.#totalBytes -= bytes.length;
    this.#copies.set(name, bytes);
    this.#totalBytes += bytes.length;
    for (const [oldest, copy] of this.#copies) {
      if (this.#totalBytes <= this.#cap || this.#copies.size === 1) break;
      this.#copies.delete(oldest);
      this.#totalBytes -= copy.length;
    }
    return name;
  }
}
