/*
 * Checks reading, writing, listing and removing files, once for each way to reach a runner, and
 * above all which paths the runner lets through. The tests of one way share a runner whose root
 * lies in a larger folder, next to an outside folder, and some of them use files that earlier ones
 * left there. Expected failures are told apart by their code: an error of the file system carries
 * its system code, a path that leads out has a code of its own, and a conflict reports the hash of
 * what is there.
 */
import { createHash } from "node:crypto";
import { chmod, mkdir, readdir, readFile, stat, symlink, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { RunnerErrorCode } from "@velmora/protocol/runner";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { RunnerFixture, reaches } from "./start-runner.ts";

const sha256 = (content: string | Buffer) => createHash("sha256").update(content).digest("hex");
const io = (code: string) => ({ code: RunnerErrorCode.IO, data: { code } });
const outsideError = { code: RunnerErrorCode.PathOutsideWorkspace };

describe.each(reaches)("files over %s", (reach) => {
  let runner: RunnerFixture;
  beforeAll(async () => {
    runner = await RunnerFixture.start(reach);
  });
  afterAll(() => runner.stop());
  const path = (name: string) => join(runner.root, name);

  test("text is read exactly, whole or by lines", async () => {
    const text = "\ufeffone\r\ntwo\n\nfour\n";
    await runner.write({ "text.txt": text, "open.txt": "a\nb" });
    // These describe the whole file even when only some lines are asked for. The size is in bytes:
    // 3 for the byte order mark, 5 for the first line with its two-byte ending, then 4, 1 and 5
    // make 18.
    const whole = { binary: false, size: 18, totalLines: 4, sha256: sha256(text) };
    // Offsets count lines from 0, and line endings and the mark come back untouched. An answer is
    // truncated only if lines follow it: offset 2 with limit 2 reaches the end, and offset 4 lies
    // past it, which gives no text and no error.
    const cases = [
      [{}, text, false],
      [{ limit: 1 }, "\ufeffone\r\n", true],
      [{ offset: 1, limit: 2 }, "two\n\n", true],
      [{ offset: 2, limit: 2 }, "\nfour\n", false],
      [{ offset: 4, limit: 2 }, "", false],
    ] as const;
    for (const [range, content, truncated] of cases) {
      const answer = await runner.call("fs.read", { path: "text.txt", ...range });
      expect(answer).toEqual({ ...whole, content, truncated });
    }
    expect(await runner.call("fs.read", { path: path("open.txt") })).toMatchObject({
      content: "a\nb",
      totalLines: 2,
    });
  });

  test("what isn't text can't be taken for it", async () => {
    const latin1 = Buffer.from("gr\u00fc\u00df\n", "latin1");
    await runner.write({ zero: "a\0b", latin1 });
    const isBinary = async (name: string, limit?: number) =>
      (await runner.call("fs.read", { path: name, limit })).binary;
    // A zero byte makes a file binary even if only a part is asked for, unlike the letters below.
    expect(await isBinary("zero", 5)).toBe(true);
    // Written back whole, it would lose its letters; a part is only looked at.
    expect(await isBinary("latin1")).toBe(true);
    expect(await isBinary("latin1", 5)).toBe(false);
    expect(await runner.call("fs.read", { path: "latin1", encoding: "base64" })).toMatchObject({
      content: latin1.toString("base64"),
      truncated: false,
    });
  });

  test("large files come in part, and images whole", async () => {
    // A line has 511 letters of two bytes and a line break, 1023 bytes in all. As that is odd, a
    // cut at a fixed number of bytes can fall inside a letter.
    const line = `${"ä".repeat(511)}\n`;
    await runner.write({
      "large.txt": line.repeat(9_000),
      image: Buffer.alloc(16 * 1024 * 1024, 1),
    });
    const whole = await runner.call("fs.read", { path: "large.txt" });
    expect(whole).toMatchObject({ truncated: true, binary: false, totalLines: 9_000 });
    expect(whole.content.length).toBeGreaterThan(4_000_000);
    // A letter cut in half would be decoded to this replacement character.
    expect(whole.content).not.toContain("\ufffd");
    // The last line lies near byte 9,206,000, and reading by lines still reaches it.
    const far = await runner.call("fs.read", { path: "large.txt", offset: 8_999, limit: 10 });
    expect(far).toMatchObject({ content: line, truncated: false });
    const image = await runner.call("fs.read", { path: "image", encoding: "base64" });
    expect([image.truncated, Buffer.from(image.content, "base64").length]).toEqual([
      false,
      2 ** 24,
    ]);
  });

  test("a write replaces only what was expected", async () => {
    const write = (content: string, expectSha256?: string) =>
      runner.call("fs.write", { path: "new/a.txt", content, expectSha256, mkdirp: true });
    const conflict = (actualSha256: string | null) => ({
      code: RunnerErrorCode.Conflict,
      data: { actualSha256 },
    });
    // There is no file yet, so no hash can match, and the conflict reports null as the actual one.
    // The next call makes the file, and repeating its expectation afterwards fails with the hash
    // of "one".
    await expect(write("x", sha256("x"))).rejects.toMatchObject(conflict(null));
    expect(await write("one", "")).toEqual({ created: true });
    await expect(write("two", "")).rejects.toMatchObject(conflict(sha256("one")));
    expect(await write("two", sha256("one"))).toEqual({ created: false });

    // Of many who read the same text only one may write.
    const racers = Array.from({ length: 8 }, (_, index) => write(`three ${index}`, sha256("two")));
    const outcomes = await Promise.allSettled(racers);
    // The first write to succeed changes the hash that the other seven expect, so comparing and
    // replacing must happen as one step.
    expect(outcomes.filter(({ status }) => status === "fulfilled")).toHaveLength(1);
    // Neither the winner nor the losers leave a temporary file behind.
    expect(await readdir(path("new"))).toEqual(["a.txt"]);
  });

  test("a write keeps the file's mode and goes through a link", async () => {
    await runner.write({ "run.sh": "old" });
    await chmod(path("run.sh"), 0o751);
    await symlink("run.sh", path("link.sh"));
    const content = Buffer.from("new").toString("base64");
    await runner.call("fs.write", { path: "link.sh", content, encoding: "base64" });
    expect(await readFile(path("run.sh"), "utf8")).toBe("new");
    // The mask drops the bits for the file's type and leaves its permissions.
    expect((await stat(path("run.sh"))).mode & 0o777).toBe(0o751);
    // Removing takes away the link itself; the file it points to stays, now 3 bytes long.
    await runner.call("fs.remove", { path: "link.sh" });
    expect(await runner.call("fs.stat", { path: "run.sh" })).toEqual({
      type: "file",
      size: 3,
      path: path("run.sh"),
    });
  });

  test("no path and no link leads out, except to be looked at", async () => {
    await writeFile(join(runner.outside, "secret"), "s");
    await mkdir(path("deep/er"), { recursive: true });
    // A dangling link is dangerous for writes, because opening it would create its target outside.
    const links = {
      out: runner.outside,
      "dangling-out": join(runner.outside, "new"),
      // Taken by its text alone, this one would stay inside.
      "up-out": "out/../outside/new",
      inside: path("deep"),
    };
    for (const [name, target] of Object.entries(links)) await symlink(target, path(name));
    // The list has a relative path, an absolute one, and a file below a link that exists as well
    // as one that doesn't.
    const escapes = ["../outside/secret", join(runner.outside, "x"), "out/secret", "out/new"];
    for (const way of [...escapes, "dangling-out", "up-out"]) {
      const write = runner.call("fs.write", { path: way, content: "x", mkdirp: true });
      await expect(write, way).rejects.toMatchObject(outsideError);
      const read = runner.call("fs.read", { path: way });
      await expect(read, way).rejects.toMatchObject(outsideError);
    }
    await expect(runner.call("fs.remove", { path: "out/secret" })).rejects.toMatchObject(
      outsideError,
    );
    await expect(runner.call("fs.list", { path: "out" })).rejects.toMatchObject(outsideError);
    // Although the writes may make folders, they left nothing outside, and the refused removal
    // kept the secret.
    expect(await readdir(runner.outside)).toEqual(["secret"]);
    // Looking through a link is allowed, and the answer gives the place where it leads.
    expect(await runner.call("fs.stat", { path: "out/secret" })).toMatchObject({
      path: join(runner.outside, "secret"),
    });
    // Answers name what is below a link as it was asked for.
    const { entries } = await runner.call("fs.list", { path: "inside" });
    expect(entries).toMatchObject([{ name: "er", type: "dir", path: path("inside/er") }]);
  });

  test("a single file outside can be opened up", async () => {
    const file = join(runner.outside, "notes.txt");
    // A root has to exist when it is added, so a missing file can't be opened up ahead of time.
    await expect(runner.call("sys.addRoot", { path: file })).rejects.toMatchObject(io("ENOENT"));
    await writeFile(file, "old");
    await runner.call("sys.addRoot", { path: file });
    expect(await runner.call("fs.write", { path: file, content: "new" })).toEqual({
      created: false,
    });
    // Whoever allowed it knew its own name, and not that of a link in the folder.
    await symlink(file, path("link.txt"));
    // Opening up the file doesn't open a link to it: the same content stays out of reach under a
    // name inside the root.
    for (const method of ["fs.read", "fs.write"] as const) {
      const call = runner.call(method, { path: "link.txt", content: "x" });
      await expect(call, method).rejects.toMatchObject(outsideError);
    }
    await runner.call("fs.remove", { path: file });
    const beside = runner.call("fs.stat", { path: join(runner.outside, "secret") });
    // Only the file itself was opened up, not the folder around it. The secret is left from the
    // test before, where it could be looked at through a link; by its outside path even that is
    // refused.
    await expect(beside).rejects.toMatchObject(outsideError);
  });

  test("folders are listed, made and never removed", async () => {
    await runner.write({
      "list/.gitignore": "*.log\nbuilt/\n",
      "list/.hidden": "",
      "list/a.log": "12",
      "list/built/x": "",
      "list/sub/b": "",
    });
    await symlink("sub", path("list/link"));
    const names = async (options: object) => {
      const { entries } = await runner.call("fs.list", { path: "list", ...options });
      // Only a.log is two bytes long, so the mark shows that sizes belong to the right entries.
      return entries.map(({ name, type, size }) => `${type} ${name}${size === 2 ? " (2)" : ""}`);
    };
    // The entries are sorted by name, with files and folders mixed. Hidden files stay in the list,
    // and so does .gitignore itself.
    const kept = ["file .gitignore", "file .hidden", "symlink link", "dir sub"];
    expect(await names({})).toEqual([
      "file .gitignore",
      "file .hidden",
      "file a.log (2)",
      "dir built",
      "symlink link",
      "dir sub",
    ]);
    expect(await names({ respectGitignore: true })).toEqual(kept);
    // With depth 2 the file b appears once, below sub: the link to the same folder is listed but
    // not entered.
    expect(await names({ respectGitignore: true, depth: 2 })).toEqual([...kept, "file b"]);

    const failures = [
      [() => runner.call("fs.read", { path: "list" }), "EISDIR"],
      [() => runner.call("fs.write", { path: "list", content: "" }), "EISDIR"],
      [() => runner.call("fs.remove", { path: "list" }), "EISDIR"],
      [() => runner.call("fs.read", { path: "nothing" }), "ENOENT"],
      [() => runner.call("fs.list", { path: "list/a.log" }), "ENOTDIR"],
      [() => runner.call("fs.mkdir", { path: "list" }), "EEXIST"],
      [() => runner.call("fs.mkdir", { path: "x/y" }), "ENOENT"],
    ] as const;
    for (const [call, code] of failures) await expect(call(), code).rejects.toMatchObject(io(code));
    await runner.call("fs.mkdir", { path: "list/x/y", recursive: true });
    // Making a folder that exists is fine when recursive, but fails with EEXIST otherwise.
    await runner.call("fs.mkdir", { path: "list/x/y", recursive: true });
  });

  test("instruction files are found above the root too, and nothing else by their names", async () => {
    await writeFile(join(runner.folder, "AGENTS.md"), "above");
    await writeFile(join(runner.folder, "key"), "secret");
    // This link has a permitted name but leads to a file that hasn't, so the answer below must
    // leave it out.
    await symlink("key", join(runner.folder, "CLAUDE.md"));
    await runner.write({ "sub/VELMORA.md": "v", "sub/AGENTS.md": "a", ".claude/CLAUDE.md": "c" });
    const { files } = await runner.call("fs.readAncestors", {
      from: "sub",
      names: ["CLAUDE.md", ".claude/CLAUDE.md", "VELMORA.md", "AGENTS.md"],
    });
    // Files come from the outermost folder inwards, and within one folder in the order of the
    // names asked for, which puts VELMORA.md before AGENTS.md.
    expect(files).toEqual([
      { path: join(runner.folder, "AGENTS.md"), content: "above" },
      { path: path(".claude/CLAUDE.md"), content: "c" },
      { path: path("sub/VELMORA.md"), content: "v" },
      { path: path("sub/AGENTS.md"), content: "a" },
    ]);
    // The types forbid this name, so the cast gets it past them to show that the runner checks
    // names itself.
    const names = ["key"] as unknown as ["AGENTS.md"];
    const other = runner.call("fs.readAncestors", { from: ".", names });
    await expect(other).rejects.toMatchObject({ code: RunnerErrorCode.InvalidParams });
  });
});
