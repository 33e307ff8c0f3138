/*
 * Runs the screen lock against a real file, with a clock that stands still until a test moves it.
 * Calling start() again on the same path stands for a restart: the new instance knows only what
 * the file holds. stored() and edit() go past the class and read or rewrite that file directly,
 * which works because every change loads the file again before it acts.
 */
import { mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { trialFolder } from "../trial-folder.ts";
import { ScreenLock } from "./screen-lock.ts";

const SECOND = 1_000;
const MINUTE = 60 * SECOND;

let folder: string;
let path: string;
let now: number;
let lock: ScreenLock;

beforeEach(() => {
  folder = trialFolder();
  path = join(folder, "screen-lock.json");
  now = 1_000_000;
  lock = start();
});

/** A start of the backend. */
function start(): ScreenLock {
  const started = new ScreenLock(path, () => now);
  started.load();
  return started;
}

const stored = () => JSON.parse(readFileSync(path, "utf8"));
const edit = (change: object) => writeFileSync(path, JSON.stringify({ ...stored(), ...change }));
const setPin = () => lock.set({ kind: "pin", secret: "1234" });

test("a lock is set open, locks on demand and at each start, and its secret opens it", async () => {
  expect(lock.lock()).toMatchObject({ enabled: false, locked: false });
  expect(await setPin()).toEqual({
    enabled: true,
    kind: "pin",
    autoLockMinutes: 0,
    locked: false,
    retryAt: null,
  });
  expect(statSync(path).mode & 0o777).toBe(0o600);
  expect(readFileSync(path, "utf8")).not.toContain("1234");
  await lock.setAutoLock(15);
  // Changing the minutes leaves the lock as demanded two steps earlier: the app was open, so this
  // call is what locks it.
  expect(lock.lock().locked).toBe(true);
  expect((await lock.unlock("1234")).locked).toBe(false);

  lock = start();
  expect(lock.locked).toBe(true);
  // Leaving out the current secret counts as a wrong try, and the right PIN in the next step sets
  // the count back to 0.
  await expect(lock.set({ kind: "password", secret: "secret" })).rejects.toThrow("PIN is wrong");
  await lock.set({ kind: "password", secret: "secret" }, "1234");
  expect(lock.status()).toMatchObject({ kind: "password", autoLockMinutes: 15, locked: true });
  expect(await lock.clear("secret")).toMatchObject({ enabled: false, locked: false });
});

test("from the fifth wrong try on, each waits longer, also after a restart", async () => {
  await setPin();
  // All six tries are made before one is answered, but they run in a queue, so each sees the count
  // its predecessor stored. Four fail without a wait, the fifth sets 30 seconds, and the sixth is
  // refused before its secret is compared.
  const tries = await Promise.allSettled(Array.from({ length: 6 }, () => lock.unlock("0000")));
  const errors = tries.map((result) => result.status === "rejected" && result.reason);
  expect(errors.map(({ code, retryAt }) => [code, retryAt])).toEqual([
    ...Array(4).fill(["wrong_secret", null]),
    ["wrong_secret", now + 30 * SECOND],
    ["rate_limited", now + 30 * SECOND],
  ]);

  now += 20 * SECOND;
  lock = start();
  expect(lock.status()).toMatchObject({ locked: true, retryAt: now + 10 * SECOND });
  await expect(lock.unlock("1234")).rejects.toMatchObject({ code: "rate_limited" });
  now += 10 * SECOND;
  // At the exact end of the wait a try is taken again. It is the sixth counted failure, as refused
  // tries don't count, so 30 seconds double to a minute.
  await expect(lock.unlock("0000")).rejects.toMatchObject({ retryAt: now + MINUTE });
  now += MINUTE;
  expect(await lock.unlock("1234")).toMatchObject({ locked: false, retryAt: null });
  expect(stored()).toMatchObject({ failures: 0, retryAt: null });
  edit({ failures: 40 });
  // The 41st failure would double 30 seconds 36 times; the longest wait of an hour caps it.
  await expect(lock.unlock("0000")).rejects.toMatchObject({ retryAt: now + 60 * MINUTE });
  // The clock was wrong and is set right.
  now -= MINUTE;
  expect(await lock.unlock("1234")).toMatchObject({ locked: false, retryAt: null });
});

test("only a missing or invalid file takes the lock away", async () => {
  await setPin();
  lock.lock();
  const content = readFileSync(path, "utf8");
  rmSync(path);
  // A folder in the file's place makes reading fail with something other than "not found", and
  // then load() must keep the lock it knows.
  mkdirSync(path);
  lock.load();
  expect(lock.locked).toBe(true);
  rmSync(path, { recursive: true });
  lock.load();
  expect(lock.status()).toMatchObject({ enabled: false, locked: false });

  for (const invalid of ["", "no JSON", content.replace(`"version": 1`, `"version": 2`)]) {
    writeFileSync(path, invalid);
    expect(start().status().enabled).toBe(false);
  }
  writeFileSync(path, content);
  // These three fields fall back one by one, while an invalid version, kind or hash discards the
  // whole lock.
  edit({ autoLockMinutes: 7, failures: -1, retryAt: "soon" });
  expect(start().status()).toMatchObject({ enabled: true, autoLockMinutes: 0, retryAt: null });
  expect(await start().removeTrusted()).toMatchObject({ enabled: false, locked: false });
});

test.each([
  ["pin", "123", "Use 4 to 8 digits."],
  ["password", "12345", "At least 6 characters."],
] as const)("a %s of %s is refused", async (kind, secret, message) => {
  await expect(lock.set({ kind, secret })).rejects.toMatchObject({ code: "invalid_lock", message });
  await expect(lock.setAutoLock(5)).rejects.toMatchObject({ code: "not_set" });
});
