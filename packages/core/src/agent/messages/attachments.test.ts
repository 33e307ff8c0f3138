import { createHash } from "node:crypto";
import type { Part } from "@velmora/protocol/messages";
import { RunnerErrorCode } from "@velmora/protocol/runner";
import { expect, test } from "vitest";
import type { FolderRunner } from "../ports.ts";
import { placeAttachments, safeName } from "./attachments.ts";

interface Write {
  readonly path: string;
  readonly content: string;
  readonly encoding: BufferEncoding;
  readonly expectSha256: string;
}

/** A folder in memory that checks what a write expects to find. */
function memoryFolder() {
  const files = new Map<string, string>();
  const runner: FolderRunner = {
    async call(_method, params) {
      const { path, content, encoding, expectSha256 } = params as Write;
      const found = files.get(path);
      const actual = found === undefined ? "" : createHash("sha256").update(found).digest("hex");
      // An empty hash means that no file may be there yet; any other has to fit the present
      // content.
      if (actual !== expectSha256) {
        // The code matters: a conflict makes the placing try on, while any other error would give
        // up on the file.
        throw Object.assign(new Error("Changed"), { code: RunnerErrorCode.Conflict });
      }
      files.set(path, Buffer.from(content, encoding).toString());
    },
  };
  return { files, runner };
}

const file = (name: string, blob: string): Part => ({
  type: "document",
  mime: "text/plain",
  name,
  blob,
});
/** Each blob holds its own name. */
const read = async (blob: string) => Buffer.from(blob);
/**
 * A document that wasn't placed shows up as undefined, a part of another type as its type.
 */
const paths = (parts: readonly Part[]) =>
  parts.map((part) => (part.type === "document" ? part.path : part.type));

test("attached files get a name of their own, and the same file the same one again", async () => {
  const { files, runner } = memoryFolder();
  const place = (...parts: Part[]) =>
    placeAttachments(runner, parts, { scratch: false, read }).then(paths);
  // The second a.txt finds the name taken by other content and moves on to number 2.
  expect(
    await place({ type: "text", text: "Look" }, file("a.txt", "1"), file("a.txt", "2")),
  ).toEqual(["text", ".velmora/attachments/a.txt", ".velmora/attachments/a (2).txt"]);
  // In the same folder, content 2 fails on a.txt but matches the hash of a (2).txt, so that path
  // is used again. The only dot of .env is its first character, so the number goes to the end.
  expect(await place(file("a.txt", "2"), file(".env", "3"), file(".env", "4"))).toEqual([
    ".velmora/attachments/a (2).txt",
    ".velmora/attachments/.env",
    ".velmora/attachments/.env (2)",
  ]);
  expect(files.get(".velmora/attachments/.gitignore")).toBe("*\n");

  const scratch = memoryFolder();
  await placeAttachments(scratch.runner, [file("a.txt", "1")], { scratch: true, read });
  // A scratch folder gets the file at its root and no .gitignore.
  expect([...scratch.files]).toEqual([["a.txt", "1"]]);
});

test("a file that can't be placed stays attached, and the others are placed", async () => {
  const { runner } = memoryFolder();
  const failed: string[] = [];
  const placed = await placeAttachments(runner, [file("gone", "gone"), file("b", "b")], {
    scratch: true,
    read: (blob) => (blob === "gone" ? Promise.reject(new Error("Gone")) : read(blob)),
    onError: (name) => failed.push(name),
  });
  // The failed part keeps its place in the order.
  expect(paths(placed)).toEqual([undefined, "b"]);
  expect(failed).toEqual(["gone"]);
});

test.each([
  ["C:\\files\\what?.pdf ", "what_.pdf"],
  ["../..", "attachment"],
  [" ", "attachment"],
  ["name. .", "name"],
  ["é".repeat(200), "é".repeat(180)],
])("%s becomes a name that every system takes", (given, name) => {
  // Only what follows the last slash or backslash counts, so "../.." comes down to dots, which are
  // stripped until nothing is left and the fallback steps in. The long name is cut to 180
  // characters.
  expect(safeName(given)).toBe(name);
});
