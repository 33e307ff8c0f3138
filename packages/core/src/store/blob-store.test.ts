/*
 * Checks how BlobStore stores, reads and cleans up blobs, and how placeFile moves a finished file
 * to its place. The bytes lie in files named after their SHA-256 while size and type are kept in a
 * database, so many checks look at both sides, and some tests damage one of them first. The clock
 * is moved by hand for the clean-up tests. The last group replaces rename and sleep, so that
 * failures come on demand and waits are recorded instead of spent.
 */
import { existsSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, describe, expect, test } from "vitest";
import { trialFolder } from "../trial-folder.ts";
import { BlobStore } from "./blob-store.ts";
import type { Database } from "./database.ts";
import { openDatabase } from "./open-database.ts";
import { placeFile } from "./place-file.ts";

const HOUR = 60 * 60_000;
const EMPTY = "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855";

let root: string;
let now: number;
let database: Database;
let blobs: BlobStore;

beforeEach(() => {
  root = trialFolder();
  now = 1_000 * HOUR;
  database = openDatabase(":memory:");
  blobs = new BlobStore(database, root, () => now);
});

/**
 * Two levels of folders come from the first four characters: an id that starts with abcd lies in
 * ab/cd.
 */
const fileOf = (sha: string) => join(root, sha.slice(0, 2), sha.slice(2, 4), sha);
/**
 * Lists every file under the root, whatever its name, so a temporary file left behind would make
 * the comparisons fail.
 */
const filesKept = () =>
  readdirSync(root, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => entry.name);

async function* chunks(...texts: string[]) {
  for (const text of texts) yield Buffer.from(text);
}

test("the same bytes are kept once, however they come, under their first type", async () => {
  const first = await blobs.put(Buffer.from("hello world"), "application/octet-stream");
  // Equal to the first answer in full, so the type given here is ignored in favour of the one
  // stored first.
  expect(await blobs.put(Buffer.from("hello world"), "image/png")).toEqual(first);
  expect(await blobs.putStream(chunks("hello", " world"), "text/plain")).toEqual(first);
  const streamed = await blobs.putStream(chunks("one", "two"), "text/plain");
  expect(await blobs.putText("onetwo")).toEqual({ ...streamed, size: 6 });
  expect((await blobs.put(new Uint8Array(), "text/plain")).sha256).toBe(EMPTY);
  // Six calls, three different contents, three files; a blob without bytes has a file too.
  expect(filesKept().sort()).toEqual([EMPTY, first.sha256, streamed.sha256].sort());
  expect(existsSync(fileOf(first.sha256))).toBe(true);
});

test("reading gives the whole, a range or an error", async () => {
  // Seven bytes for five characters, as ü and ß take two each in UTF-8. The final e is therefore
  // byte 6, and a range that reaches past the end is cut there.
  const { sha256 } = await blobs.putText("grüße");
  expect(await blobs.readText(sha256)).toBe("grüße");
  expect((await blobs.stream(sha256).toArray()).join("")).toBe("grüße");
  expect((await blobs.readRange(sha256, 6, 99)).toString()).toBe("e");
  expect((await blobs.readRange(sha256, 1, 0)).length).toBe(0);
  await expect(blobs.read(sha256.toUpperCase())).rejects.toThrow("Invalid blob id");
  await expect(blobs.read(`../${sha256}`)).rejects.toThrow("Invalid blob id");
  rmSync(fileOf(sha256));
  // The size comes from the database and is still known without the file; only reading the bytes
  // fails.
  expect(blobs.info(sha256)?.size).toBe(7);
  await expect(blobs.read(sha256)).rejects.toMatchObject({ code: "ENOENT" });
});

test("a source that fails leaves nothing behind", async () => {
  // Fails after the first piece, when some bytes have already been handed over.
  async function* broken() {
    yield Buffer.from("half");
    throw new Error("connection lost");
  }
  await expect(blobs.putStream(broken(), "text/plain")).rejects.toThrow("connection lost");
  expect(filesKept()).toEqual([]);
  expect(database.all("SELECT * FROM blobs")).toEqual([]);
});

// In both cases the database still knows the blob, so its row alone can't decide whether the bytes
// need writing. The second file has three of five bytes.
test.each([
  ["is gone", (path: string) => rmSync(path)],
  ["was cut off", (path: string) => writeFileSync(path, "hel")],
])("storing bytes again mends a file that %s", async (_, damage) => {
  const { sha256 } = await blobs.putText("hello");
  damage(fileOf(sha256));
  expect((await blobs.put(Buffer.from("hello"), "image/png")).mime).toBe("text/plain");
  expect(await blobs.readText(sha256)).toBe("hello");
});

describe("a clean-up", () => {
  test("removes what isn't kept, also when the file is gone", async () => {
    const kept = await blobs.putText("kept");
    const unused = await blobs.putText("unused");
    const lost = await blobs.putText("lost");
    rmSync(fileOf(lost.sha256));
    // Two are counted: the unused blob and the one whose file was already missing. The clock
    // hasn't moved since they were stored, so being new doesn't protect a blob that was stored
    // once.
    expect(await blobs.collectGarbage(new Set([kept.sha256]))).toBe(2);
    expect(filesKept()).toEqual([kept.sha256]);
    expect(blobs.info(unused.sha256)).toBeUndefined();
    expect(await blobs.collectGarbage(new Set())).toBe(1);
  });

  test("spares a blob that is stored again, for an hour", async () => {
    const { sha256 } = await blobs.putText("sent twice");
    now += 5 * HOUR;
    // Storing it again starts the hour, which is over exactly 60 minutes later.
    await blobs.putText("sent twice");
    expect(await blobs.collectGarbage(new Set())).toBe(0);
    now += HOUR;
    expect(await blobs.collectGarbage(new Set())).toBe(1);
    expect(existsSync(fileOf(sha256))).toBe(false);
  });

  test("never takes a blob from a put that goes on meanwhile", async () => {
    const texts = Array.from({ length: 40 }, (_, index) => `text ${index}`);
    for (const text of texts) await blobs.putText(text);
    // Puts the first round of storing well outside the hour, so that it protects none of the forty
    // blobs.
    now += 2 * HOUR;
    // Both clean-ups are started without waiting, and the puts below run in between their steps.
    // One millisecond is added so that those puts carry a later time than the start of the
    // clean-ups.
    const cleanUps = [blobs.collectGarbage(new Set()), blobs.collectGarbage(new Set())];
    now += 1;
    const stored: string[] = [];
    for (const text of texts) stored.push((await blobs.putText(text)).sha256);
    await Promise.all(cleanUps);
    for (const sha256 of stored) {
      // File and row are checked together, because a blob that has lost either one can't be used.
      expect([existsSync(fileOf(sha256)), blobs.info(sha256) !== undefined]).toEqual([true, true]);
    }
  });
});

describe("placing a file", () => {
  // The first `times` calls fail with the given code and later ones succeed without moving
  // anything. With 2, the third attempt goes through.
  const renameFails = (code: string, times: number, waits: number[]) => {
    let calls = 0;
    return {
      rename: async () => {
        if (calls++ < times) throw Object.assign(new Error(code), { code });
      },
      sleep: async (milliseconds: number) => waits.push(milliseconds),
    };
  };

  test("waits out a race, and gives up after nine attempts or on any other failure", async () => {
    const temporary = join(root, "new.tmp");
    const final = join(root, "final");
    const waits: number[] = [];
    writeFileSync(temporary, "x");
    await placeFile(temporary, final, renameFails("EBUSY", 2, waits));
    expect(waits).toEqual([15, 30]);
    await expect(placeFile(temporary, final, renameFails("EPERM", 9, waits))).rejects.toThrow();
    // Each wait is 15 ms longer than the one before. Nine attempts have eight waits between them,
    // and none follows the last; the slice skips the two from the call above.
    expect(waits.slice(2)).toEqual([15, 30, 45, 60, 75, 90, 105, 120]);
    expect(existsSync(temporary)).toBe(false);
    await expect(placeFile(temporary, final, renameFails("ENOSPC", 1, waits))).rejects.toThrow();
    // Still two and eight: a full disk isn't tried again, so it adds no wait.
    expect(waits).toHaveLength(10);
  });

  test("counts as done when another writer was first", async () => {
    writeFileSync(join(root, "final"), "x");
    writeFileSync(join(root, "new.tmp"), "x");
    const waits: number[] = [];
    // With the target already there, EEXIST ends the work without an error or a wait, and the
    // temporary file is removed.
    await placeFile(join(root, "new.tmp"), join(root, "final"), renameFails("EEXIST", 1, waits));
    expect(waits).toEqual([]);
    expect(existsSync(join(root, "new.tmp"))).toBe(false);
  });
});
