import { createHash, randomUUID } from "node:crypto";
import { createReadStream, createWriteStream, rmSync, statSync } from "node:fs";
import { mkdir, open, readFile, rm, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { setImmediate as nextTurn } from "node:timers/promises";
import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import type { Database } from "./database.ts";
import { placeFile } from "./place-file.ts";

export interface BlobFacts {
  readonly sha256: string;
  readonly size: number;
  readonly mime: string;
}

/** A blob's id: the SHA-256 of its bytes, in lowercase hexadecimal. */
export const SHA = /^[0-9a-f]{64}$/;

/** How long a blob that was stored again is safe, so that its new user can refer to it. */
const PUT_AGAIN_MS = 60 * 60_000;

/** Keeps each content once, as a file named by its hash, and never changes it. */
export class BlobStore {
  readonly #database: Database;
  readonly #root: string;
  readonly #now: () => number;
  readonly #cleanUps = new KeyedQueue<"clean-up">();
  /** When a blob that was there already was last stored again. */
  readonly #putAgain = new Map<string, number>();

  constructor(database: Database, root: string, now: () => number = Date.now) {
    this.#database = database;
    this.#root = root;
    this.#now = now;
  }

  async put(bytes: Uint8Array, mime: string): Promise<BlobFacts> {
    const sha256 = createHash("sha256").update(bytes).digest("hex");
    const facts = { sha256, size: bytes.byteLength, mime };
    const path = this.#pathFor(sha256);
    const known = this.#stored(facts);
    if (known) return known;
    await mkdir(dirname(path), { recursive: true });
    return withTemporary(join(this.#root, `${randomUUID()}.tmp`), async (temporary) => {
      await writeFile(temporary, bytes);
      return this.#place(temporary, facts);
    });
  }

  /** Stores chunks as they arrive, never holding the whole content in memory. */
  async putStream(
    source: AsyncIterable<Uint8Array> | Iterable<Uint8Array>,
    mime: string,
  ): Promise<BlobFacts> {
    await mkdir(this.#root, { recursive: true });
    return withTemporary(join(this.#root, `${randomUUID()}.tmp`), async (temporary) => {
      const hash = createHash("sha256");
      let size = 0;
      async function* measured() {
        for await (const chunk of source) {
          hash.update(chunk);
          size += chunk.byteLength;
          yield chunk;
        }
      }
      const file = createWriteStream(temporary);
      const closed = new Promise<void>((resolve) => file.once("close", resolve));
      // A source that fails at once would otherwise have the file removed before it is there.
      await pipeline(measured, file).finally(() => closed);
      const facts = { sha256: hash.digest("hex"), size, mime };
      const known = this.#stored(facts);
      if (known) return known;
      await mkdir(dirname(this.#pathFor(facts.sha256)), { recursive: true });
      return this.#place(temporary, facts);
    });
  }

  putText(text: string, mime = "text/plain"): Promise<BlobFacts> {
    return this.put(Buffer.from(text), mime);
  }

  async read(sha256: string): Promise<Buffer> {
    return readFile(this.#pathFor(sha256));
  }

  async readText(sha256: string): Promise<string> {
    return readFile(this.#pathFor(sha256), "utf8");
  }

  /** The bytes from `start` to `end`, both included; fewer when the file ends first. */
  async readRange(sha256: string, start: number, end: number): Promise<Buffer> {
    const file = await open(this.#pathFor(sha256));
    try {
      const bytes = Buffer.alloc(Math.max(0, end - start + 1));
      let filled = 0;
      while (filled < bytes.length) {
        const { bytesRead } = await file.read(bytes, filled, bytes.length - filled, start + filled);
        if (bytesRead === 0) break;
        filled += bytesRead;
      }
      return bytes.subarray(0, filled);
    } finally {
      await file.close();
    }
  }

  stream(sha256: string): Readable {
    return createReadStream(this.#pathFor(sha256));
  }

  info(sha256: string): BlobFacts | undefined {
    return this.#database.get<BlobFacts>(
      "SELECT sha256, size, mime FROM blobs WHERE sha256 = ?",
      sha256,
    );
  }

  /** Removes every blob that isn't in `keep` and wasn't stored since; tells how many. */
  collectGarbage(keep: ReadonlySet<string>): Promise<number> {
    // Read now, with `keep`: while this waits for another clean-up, new blobs may come.
    const since = this.#now();
    const stored = this.#database.all<{ sha256: string }>("SELECT sha256 FROM blobs");
    const unused = stored.filter(({ sha256 }) => !keep.has(sha256));
    return this.#cleanUps.run("clean-up", async () => {
      this.#forgetOldPuts();
      let removed = 0;
      for (const { sha256 } of unused) {
        if (!this.#remove(sha256, since)) continue;
        removed++;
        await nextTurn();
      }
      return removed;
    });
  }

  /**
   * Removes one blob unless somebody stored it meanwhile. File and row go without an `await` between
   * them, so that a put finds both or neither; the file first, so that a crash leaves no file without
   * a row, which nothing would ever find.
   */
  #remove(sha256: string, since: number): boolean {
    if (this.#putAgain.has(sha256)) return false;
    const row = this.#database.get<{ created_at: number }>(
      "SELECT created_at FROM blobs WHERE sha256 = ?",
      sha256,
    );
    if (!row || row.created_at > since) return false;
    rmSync(this.#pathFor(sha256), { force: true });
    this.#database.run("DELETE FROM blobs WHERE sha256 = ?", sha256);
    return true;
  }

  /**
   * The blob as it is kept already, if it is, and keeps clean-ups from removing it. A row alone isn't
   * enough: its file may have been lost, and is then written again.
   */
  #stored({ sha256, size }: BlobFacts): BlobFacts | undefined {
    const known = this.info(sha256);
    if (!known) return undefined;
    this.#putAgain.set(sha256, this.#now());
    const file = statSync(this.#pathFor(sha256), { throwIfNoEntry: false });
    return file?.size === size ? known : undefined;
  }

  async #place(temporary: string, { sha256, size, mime }: BlobFacts): Promise<BlobFacts> {
    await placeFile(temporary, this.#pathFor(sha256));
    this.#database.run(
      `INSERT INTO blobs (sha256, size, mime, created_at) VALUES (?, ?, ?, ?)
        ON CONFLICT (sha256) DO NOTHING`,
      sha256,
      size,
      mime,
      this.#now(),
    );
    return this.info(sha256) ?? { sha256, size, mime };
  }

  #forgetOldPuts(): void {
    const oldest = this.#now() - PUT_AGAIN_MS;
    for (const [sha256, at] of this.#putAgain) {
      if (at <= oldest) this.#putAgain.delete(sha256);
    }
  }

  #pathFor(sha256: string): string {
    if (!SHA.test(sha256)) throw new Error("Invalid blob id");
    return join(this.#root, sha256.slice(0, 2), sha256.slice(2, 4), sha256);
  }
}

/** Whatever happens to `write`, its temporary file doesn't stay. */
async function withTemporary<Result>(
  path: string,
  write: (path: string) => Promise<Result>,
): Promise<Result> {
  try {
    return await write(path);
  } finally {
    await rm(path, { force: true });
  }
}
