import { randomBytes } from "node:crypto";
import { readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import {
  AutoLockMinutes,
  NewScreenLock,
  ScreenLockKind,
  type ScreenLockStatus,
} from "@velmora/protocol/accounts";
import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import { Refusal } from "@velmora/protocol/refusal";
import { z } from "zod";
import { codeOf } from "../code-of.ts";
import { parseJson } from "../loose-values.ts";
import { hashPassword, PASSWORD_HASH_RE, verifyPassword } from "./password-hash.ts";

export type ScreenLockErrorCode = "invalid_lock" | "not_set" | "rate_limited" | "wrong_secret";

export class ScreenLockError extends Refusal {
  override readonly name = "ScreenLockError";
  declare readonly code: ScreenLockErrorCode;
  /** When the next try is taken; null for at once. */
  readonly retryAt: number | null;

  constructor(code: ScreenLockErrorCode, message: string, retryAt: number | null = null) {
    super(code, message, { retryAt });
    this.retryAt = retryAt;
  }
}

const LockFile = z.object({
  version: z.literal(1),
  kind: ScreenLockKind,
  hash: z.string().regex(PASSWORD_HASH_RE),
  autoLockMinutes: AutoLockMinutes.catch(0),
  /** Wrong tries since the last right one. */
  failures: z.int().min(0).catch(0),
  retryAt: z.number().nullable().catch(null),
});
type LockFile = z.infer<typeof LockFile>;

const FREE_ATTEMPTS = 5;
const FIRST_DELAY_MS = 30_000;
const MAX_DELAY_MS = 60 * 60_000;

/**
 * The PIN or password that keeps others at this computer out of the desktop app. It lives in a file
 * that the person can delete when they forgot it. The file is read and written at a stroke, so that
 * what is asked at the same moment never sees half a change.
 */
export class ScreenLock {
  readonly #path: string;
  readonly #now: () => number;
  readonly #changes = new KeyedQueue<"change">();
  #lock: LockFile | null = null;
  #locked = false;

  constructor(path: string, now: () => number = Date.now) {
    this.#path = path;
    this.#now = now;
  }

  get locked(): boolean {
    return this.#locked;
  }

  /** Reads the file again. A lock that wasn't known before locks the app, as at its start. */
  load(): void {
    let lock: LockFile | null = null;
    try {
      lock = LockFile.safeParse(parseJson(readFileSync(this.#path, "utf8"))).data ?? null;
    } catch (error) {
      // Any other failure tells nothing about the lock: it must not open the app.
      if (codeOf(error) !== "ENOENT") return;
    }
    if (!lock) this.#locked = false;
    else if (!this.#lock) this.#locked = true;
    this.#lock = lock;
  }

  status(): ScreenLockStatus {
    return {
      enabled: this.#lock !== null,
      kind: this.#lock?.kind ?? null,
      autoLockMinutes: this.#lock?.autoLockMinutes ?? 0,
      locked: this.#locked,
      retryAt: this.#lock && this.#retryAt(this.#lock),
    };
  }

  lock(): ScreenLockStatus {
    if (this.#lock) this.#locked = true;
    return this.status();
  }

  unlock(secret: string): Promise<ScreenLockStatus> {
    return this.#change(async (lock) => {
      if (lock) await this.#check(lock, secret);
      this.#locked = false;
    });
  }

  /** Replacing a lock takes its secret. */
  async set(newLock: NewScreenLock, current = ""): Promise<ScreenLockStatus> {
    const checked = NewScreenLock.safeParse(newLock);
    if (!checked.success) {
      const message = checked.error.issues[0]?.message;
      throw new ScreenLockError("invalid_lock", message ?? "That PIN or password can’t be used.");
    }
    const { kind, secret } = checked.data;
    return this.#change(async (lock) => {
      if (lock) await this.#check(lock, current);
      this.#save({
        version: 1,
        kind,
        hash: await hashPassword(secret),
        autoLockMinutes: lock?.autoLockMinutes ?? 0,
        failures: 0,
        retryAt: null,
      });
    });
  }

  clear(current: string): Promise<ScreenLockStatus> {
    return this.#change(async (lock) => {
      if (!lock) return;
      await this.#check(lock, current);
      this.#remove();
    });
  }

  /** For a person whom the operating system has confirmed. */
  removeTrusted(): Promise<ScreenLockStatus> {
    return this.#change(async () => this.#remove());
  }

  setAutoLock(minutes: AutoLockMinutes): Promise<ScreenLockStatus> {
    return this.#change(async (lock) => {
      if (!lock) throw new ScreenLockError("not_set", "Set a PIN or password first.");
      this.#save({ ...lock, autoLockMinutes: minutes });
    });
  }

  /** One change after another, so that each try sees the failures of those before it. */
  #change(change: (lock: LockFile | null) => Promise<void>): Promise<ScreenLockStatus> {
    return this.#changes.run("change", async () => {
      this.load();
      await change(this.#lock);
      return this.status();
    });
  }

  /** No wait is longer than the longest, unless the clock was set back since: then there is none. */
  #retryAt({ retryAt }: LockFile): number | null {
    const wait = (retryAt ?? 0) - this.#now();
    return wait > 0 && wait <= MAX_DELAY_MS ? retryAt : null;
  }

  async #check(lock: LockFile, secret: string): Promise<void> {
    const blockedUntil = this.#retryAt(lock);
    if (blockedUntil !== null) {
      const message = "Too many wrong tries. Wait a moment, then try again.";
      throw new ScreenLockError("rate_limited", message, blockedUntil);
    }
    if (await verifyPassword(secret, lock.hash)) {
      if (lock.failures > 0 || lock.retryAt) this.#save({ ...lock, failures: 0, retryAt: null });
      return;
    }
    const failures = lock.failures + 1;
    const delay = lockDelay(failures);
    const retryAt = delay > 0 ? this.#now() + delay : null;
    this.#save({ ...lock, failures, retryAt });
    const what = lock.kind === "pin" ? "PIN" : "password";
    throw new ScreenLockError("wrong_secret", `That ${what} is wrong.`, retryAt);
  }

  #save(lock: LockFile): void {
    const temporary = `${this.#path}.${randomBytes(4).toString("hex")}.tmp`;
    try {
      writeFileSync(temporary, JSON.stringify(lock, null, 2), { mode: 0o600 });
      renameSync(temporary, this.#path);
    } catch (error) {
      rmSync(temporary, { force: true });
      throw error;
    }
    this.#lock = lock;
  }

  #remove(): void {
    rmSync(this.#path, { force: true });
    this.#lock = null;
    this.#locked = false;
  }
}

/** The wait after so many wrong tries in a row. */
function lockDelay(failures: number): number {
  if (failures < FREE_ATTEMPTS) return 0;
  return Math.min(MAX_DELAY_MS, FIRST_DELAY_MS * 2 ** (failures - FREE_ATTEMPTS));
}
