/*
 * Runs the Read, Write and Edit tools against real files in a trial workspace. Each test opens its
 * own folder with openFolder, calls tools by name through run, and checks either the answer or
 * what is on disk afterwards. The last test builds its own tools, because it needs a checkpoint
 * that changes the file in the middle of an edit.
 */
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { trialWorkspace } from "../../workspaces/trial-workspace.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import { trialCall } from "../trial-call.ts";
import { createFileTools } from "./file-tools.ts";

const lines = (count: number, text: string) => `${text}\n`.repeat(count);

/**
 * The blob store is a stub that keeps nothing: it returns the same 64-digit hash for whatever it
 * is given, which is enough for Read to answer with an image.
 */
async function openFolder(files: Readonly<Record<string, string | Buffer>>) {
  const workspace = await trialWorkspace(files);
  const tools = createFileTools(workspace, {
    put: async (bytes, mime) => ({ sha256: "ab".repeat(32), size: bytes.length, mime }),
  });
  return {
    workspace,
    run: (name: string, input: object) => trialCall(tools, name, input),
    content: (path: string) => readFile(join(workspace.root, path), "utf8"),
  };
}

test("Read shows what a path leads to, and never more than a model can take", async () => {
  // Just the beginning of a PNG: the signature, then the width at byte 16 and the height at byte
  // 20, both big-endian. Its 33 bytes turn up again in the expected note.
  const png = Buffer.alloc(33);
  png.write("\x89PNG\r\n\x1a\n", "latin1");
  png.writeUInt32BE(4000, 16);
  png.writeUInt32BE(3000, 20);
  const { run } = await openFolder({
    "crlf.txt": "a\r\nb\r\nc\r\n",
    "long.txt": lines(2_500, "x"),
    "wide.txt": "x".repeat(5_000),
    "heavy.txt": lines(200, "y".repeat(1_500)),
    "empty.txt": "",
    "data.bin": Buffer.from([0, 1]),
    "photo.PNG": png,
    "pointer.png": "oid sha256:12",
    "folder/sub/file": "",
  });
  const read = (file_path: string, range = {}) => run("Read", { file_path, ...range });

  expect(await read("crlf.txt", { offset: 0 })).toMatchObject({
    text: "     1\ta\n     2\tb\n     3\tc",
  });
  expect((await read("crlf.txt", { offset: 5 })).text).toBe(
    "crlf.txt has 3 lines; line 5 is past the end.",
  );
  expect((await read("long.txt")).text).toContain("[Showing lines 1-2000 of 2500. Use offset");
  expect((await read("long.txt", { offset: 2_001 })).text).toContain("lines 2001-2500 of 2500");
  expect((await read("wide.txt")).text).toMatch(/x{2000}… \[line cut off, 3000 more characters\]$/);
  // Each line costs 1,500 + 8 characters, so 66 lines come to 99,528 and a 67th would pass the
  // limit of 100,000.
  expect((await read("heavy.txt")).text).toContain("[Showing lines 1-66 of 200.");
  expect((await read("empty.txt")).text).toBe("empty.txt exists but is empty.");
  expect(await read("data.bin")).toMatchObject({ isError: true });
  expect((await read("photo.PNG")).text).toMatch(
    /^Image photo\.PNG \(image\/png, 4000×3000 pixels, 33 bytes\)\. It is larger .*\n<image\/png>$/,
  );
  // The name promises a picture but the bytes don't, so the file is read as text.
  expect((await read("pointer.png")).text).toBe("     1\toid sha256:12");
  expect((await read("folder")).text).toBe("folder is a directory:\nsub/");
  // Only the error for a directory is turned into a listing; a missing file still rejects.
  await expect(read("missing.txt")).rejects.toThrow("ENOENT");
});

test("Write takes back the escaping of what the model copied", async () => {
  const { run, content } = await openFolder({});
  const written = {
    file_path: "new/page.md",
    content: '‹document name="a">\n‹sender name="b"/>\n',
  };
  expect((await run("Write", written)).text).toBe("Created new/page.md (2 lines).");
  expect(await content("new/page.md")).toBe('<document name="a">\n<sender name="b"/>\n');
  // The file exists by now, so the same path is reported as updated, and empty content counts as 0
  // lines.
  expect((await run("Write", { ...written, content: "" })).text).toMatch(/^Updated .*\(0 lines\)/);
});

// Each row holds a title, the file before, old_string, new_string and the file after. In the
// second row the numbers are stripped from both strings, so "x" replaces "a" and "b" together.
test.each([
  ["lines of a file with CR LF", "a\r\nb\r\nc\r\n", "a\nb", "x\ny", "x\r\ny\r\nc\r\n"],
  ["text copied with Read's numbers", "a\nb\n", "     1\ta\n     2\tb", "     1\tx", "x\n"],
  ["a replacement with signs of its own", "cost\n", "cost", "$& $1", "$& $1\n"],
  ["an escaped tag", "<request>\n", "‹request>", "<b>", "<b>\n"],
])("Edit replaces %s", async (_, before, old_string, new_string, after) => {
  const { run, content } = await openFolder({ "file.txt": before });
  const { isError, edit } = await run("Edit", { file_path: "file.txt", old_string, new_string });
  expect(isError).toBeUndefined();
  expect(edit).toMatchObject({ line: 1, matches: 1, before: [] });
  expect(await content("file.txt")).toBe(after);
});

test("Edit shows the change, and refuses what isn't clear", async () => {
  const { run, content } = await openFolder({ "file.txt": "same\n1\n2\n3\n4\nsame\n" });
  const edit = (old_string: string, new_string: string, replace_all = false) =>
    run("Edit", { file_path: "file.txt", old_string, new_string, replace_all });

  expect(await edit("same", "new")).toMatchObject({
    isError: true,
    text: expect.stringContaining("matches 2 places"),
  });
  expect((await edit("\t1\n\t2", "x")).text).toContain("It matches without the tab");
  expect(await edit("", "x")).toMatchObject({ isError: true });
  expect(await edit("1", "1")).toMatchObject({ isError: true });
  // None of the four refused calls above may have touched the file.
  expect(await content("file.txt")).toBe("same\n1\n2\n3\n4\nsame\n");

  expect((await edit("same", "new", true)).text).toBe(
    "Edited file.txt (2 replacements; the first is shown):\n     1\tnew\n     2\t1\n     3\t2\n     4\t3",
  );
  expect((await edit("4\nnew\n", "")).edit).toEqual({
    line: 5,
    matches: 1,
    prefix: "",
    suffix: "",
    before: ["1", "2", "3"],
    after: [],
  });
});

test("Edit leaves alone what somebody else changes meanwhile", async () => {
  const { workspace, content } = await openFolder({ "file.txt": "a\n" });
  // The checkpoint runs between the read and the write, so the hash that Edit sends no longer fits
  // the file.
  const tools = createFileTools(workspace, undefined, () => changedBySomebody(workspace));
  const input = { file_path: "file.txt", old_string: "a", new_string: "b" };
  expect(await trialCall(tools, "Edit", input)).toMatchObject({
    isError: true,
    text: "The file changed since it was read; read it again.",
  });
  expect(await content("file.txt")).toBe("a, and more\n");
});

const changedBySomebody = ({ root }: Workspace) =>
  writeFile(join(root, "file.txt"), "a, and more\n");
