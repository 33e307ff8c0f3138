import { personMayRead, sessionShows } from "./blob-rights.ts";
import { SHA } from "./blob-store.ts";
import type { Database } from "./database.ts";

const YES_MS = 60_000;
/** Short, so that a picture can be read soon after the message that shows it was stored. */
const NO_MS = 5_000;
const GRANT_MS = 60 * 60_000;
const MAX_ENTRIES = 20_000;

interface Answer {
  readonly readable: boolean;
  readonly until: number;
}

/** Decides whether a person may read a blob that they name. */
export class BlobAccess {
  readonly #database: Database;
  readonly #now: () => number;
  readonly #grants = new Map<string, number>();
  readonly #answers = new Map<string, Answer>();
  /** Counts the calls of `forget`: an answer that was worked out across one isn't remembered. */
  #forgets = 0;

  constructor(database: Database, now: () => number = Date.now) {
    this.#database = database;
    this.#now = now;
  }

  /** Lets the person read, for an hour, a blob that nothing of theirs refers to yet. */
  grant(userId: string, sha256: string): void {
    remember(this.#grants, pair(userId, sha256), this.#now() + GRANT_MS);
    this.#answers.delete(pair(userId, sha256));
  }

  async canRead(userId: string, sha256: string): Promise<boolean> {
    if (!SHA.test(sha256)) return false;
    const key = pair(userId, sha256);
    const grantedUntil = this.#grants.get(key);
    if (grantedUntil !== undefined) {
      if (grantedUntil > this.#now()) return true;
      this.#grants.delete(key);
    }
    const known = this.#answers.get(key);
    if (known && known.until > this.#now()) return known.readable;

    const forgets = this.#forgets;
    const readable = await personMayRead(this.#database, userId, sha256);
    if (forgets === this.#forgets) {
      const until = this.#now() + (readable ? YES_MS : NO_MS);
      remember(this.#answers, key, { readable, until });
    }
    return readable;
  }

  /** Drops what was answered for the person, who may have lost access to a session. */
  forget(userId: string): void {
    this.#forgets++;
    for (const key of this.#answers.keys()) {
      if (isOf(userId, key)) this.#answers.delete(key);
    }
  }

  /** Whether a guest of the session, on another computer, may fetch the blob. */
  inSession(sessionId: string, sha256: string): boolean {
    return SHA.test(sha256) && sessionShows(this.#database, sessionId, sha256);
  }
}

/** The blob first: its length is fixed, so no person's id can make two pairs look alike. */
const pair = (userId: string, sha256: string) => sha256 + userId;

const isOf = (userId: string, key: string) => key.slice(64) === userId;

function remember<Value>(cache: Map<string, Value>, key: string, value: Value): void {
  if (cache.size >= MAX_ENTRIES) cache.clear();
  cache.set(key, value);
}
