/*
 * Tries the file access on real files in a new trial folder for each test: reading, listing,
 * replacing in one step, and watching. The watch tests run on fake timers and move time by hand,
 * so they wait for nothing and needn't guess how long a report takes.
 */
import {
  chmodSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { trialFolder } from "../trial-folder.ts";
import { NodeWorkspaceFs } from "./local-files.ts";

const files = new NodeWorkspaceFs();
let folder = "";
beforeEach(() => {
  folder = trialFolder();
});

test("reading and listing take a missing path calmly, and nothing else", async () => {
  expect(await files.read(join(folder, "none"))).toBeNull();
  expect(await files.list(join(folder, "none"))).toEqual([]);
  // Only a missing path is excused. A folder in place of a file is an error that the caller gets
  // to see.
  await expect(files.read(folder)).rejects.toThrow("EISDIR");
});

test("lists a link to a folder as a file", async () => {
  mkdirSync(join(folder, "real"));
  symlinkSync(join(folder, "real"), join(folder, "link"));
  expect(await files.list(folder)).toEqual([
    { name: "link", kind: "file" },
    { name: "real", kind: "dir" },
  ]);
});

describe("write", () => {
  test("makes the folders, and writes at the same moment don't meet", async () => {
    const path = join(folder, "a/b/settings.json");
    // Texts of 10,000 or 20,000 characters, each made of one repeated number, so a mixture of two
    // would match none of them.
    const texts = Array.from({ length: 20 }, (_, index) => `${index}`.repeat(10_000));
    await Promise.all(texts.map((text) => files.write(path, text)));
    expect(texts).toContain(await files.read(path));
    // Which write comes last is left open, but no temporary file may remain.
    expect(readdirSync(join(folder, "a/b"))).toEqual(["settings.json"]);
  });

  // 0o600 differs from the mode of new files, and 0o666 is more than the usual process mask lets
  // through, so both the copying of the mode and the later `chmod` are needed.
  test.each([0o600, 0o666])(
    "keeps the mode %o and the link that leads to the file",
    async (mode) => {
      const real = join(folder, "real.json");
      const link = join(folder, "settings.json");
      writeFileSync(real, "old");
      chmodSync(real, mode);
      symlinkSync(real, link);
      await files.write(link, "new");
      expect(readFileSync(real, "utf8")).toBe("new");
      expect(statSync(real).mode & 0o777).toBe(mode);
      expect(lstatSync(link).isSymbolicLink()).toBe(true);
    },
  );

  test("a failed write leaves nothing behind", async () => {
    // A file can't be renamed onto a folder, so the write fails at its last step, when the
    // temporary file is already there.
    mkdirSync(join(folder, "taken"));
    await expect(files.write(join(folder, "taken"), "text")).rejects.toThrow();
    expect(readdirSync(folder)).toEqual(["taken"]);
  });
});

describe("watch", () => {
  const changed = vi.fn();
  const pass = (milliseconds: number) => vi.advanceTimersByTime(milliseconds);
  beforeEach(() => {
    // Must come before `watch` is called, so that the timers it sets are the fake ones.
    vi.useFakeTimers();
    changed.mockClear();
  });
  afterEach(() => {
    vi.useRealTimers();
  });

  test("reports a burst of writes once, when it is over", () => {
    const path = join(folder, "settings.json");
    writeFileSync(path, "there before");
    const stop = files.watch([path], changed);
    pass(1_000);
    // A file that is there from the start is no change.
    expect(changed).not.toHaveBeenCalled();

    // Each text is longer than the one before, so the size differs even where the times of two
    // writes are equal. The pauses of 100 ms are too short to end the burst.
    for (const text of ["1", "12", "123", "1234"]) {
      writeFileSync(path, text);
      pass(100);
    }
    expect(changed).not.toHaveBeenCalled();
    pass(1_000);
    expect(changed.mock.calls).toEqual([[path]]);

    stop();
    writeFileSync(path, "after the end");
    pass(1_000);
    expect(changed).toHaveBeenCalledOnce();
  });

  test("sees files come and go in a folder that was made later", () => {
    const prompts = join(folder, "prompts");
    const stop = files.watch([prompts], changed);
    const path = join(prompts, "notes/coop.md");
    mkdirSync(join(prompts, "notes"), { recursive: true });
    writeFileSync(path, "text");
    pass(1_000);
    rmSync(path);
    pass(1_000);
    // One report for the coming and one for the going, both with the file's path; the new folders
    // themselves aren't reported.
    expect(changed.mock.calls).toEqual([[path], [path]]);
    stop();
  });

  test("follows links, also those that lead in a circle", () => {
    const real = join(folder, "real.md");
    const prompts = join(folder, "prompts");
    writeFileSync(real, "old");
    mkdirSync(prompts);
    symlinkSync(real, join(prompts, "system.md"));
    // The folder holds a link to itself, so a walk that follows links blindly would go round and
    // round.
    symlinkSync(prompts, join(prompts, "here"));
    const stop = files.watch([prompts], changed);
    writeFileSync(real, "new text");
    pass(1_000);
    // The change is reported under the link's path, not the real file's, and once, although the
    // circle offers further paths to it.
    expect(changed.mock.calls).toEqual([[join(prompts, "system.md")]]);
    stop();
  });
});
