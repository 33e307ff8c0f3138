import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from "node:crypto";
import { promisify } from "node:util";
import { KeyedQueue } from "@velmora/protocol/keyed-queue";

const COST: ScryptOptions = { N: 32_768, r: 8, p: 1 };
const KEY_BYTES = 32;
const MEMORY_CAP = 64 * 1024 * 1024;

/** Both sides of "scrypt$N$r$p$salt$key". */
export const PASSWORD_HASH_RE = /^scrypt\$(\d+)\$(\d+)\$(\d+)\$([\w-]+)\$([\w-]+)$/;

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  return stored(salt, await derive(password, salt, COST));
}

/** An empty `hash` is an account without a password: nothing verifies against it. */
export async function verifyPassword(password: string, hash: string): Promise<boolean> {
  const [, N, r, p, salt, key] = PASSWORD_HASH_RE.exec(hash) ?? [];
  if (!salt || !key) return false;
  const cost = { N: Number(N), r: Number(r), p: Number(p) };
  const derived = await derive(password, Buffer.from(salt, "base64url"), cost);
  const expected = Buffer.from(key, "base64url");
  return expected.length === derived.length && timingSafeEqual(expected, derived);
}

/** Takes as long to verify as a real password, and none matches it. */
export const DUMMY_HASH = stored(randomBytes(16), randomBytes(KEY_BYTES));

function stored(salt: Buffer, key: Buffer): string {
  const fields = [COST.N, COST.r, COST.p, salt.toString("base64url"), key.toString("base64url")];
  return `scrypt$${fields.join("$")}`;
}

const runScrypt = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt);

/** At most two run at once: they share the thread pool with file access. */
const lanes = new KeyedQueue<number>();
let started = 0;

function derive(password: string, salt: Buffer, cost: ScryptOptions): Promise<Buffer> {
  started += 1;
  const options = { ...cost, maxmem: MEMORY_CAP };
  return lanes.run(started % 2, () =>
    runScrypt(password.normalize("NFKC"), salt, KEY_BYTES, options),
  );
}
