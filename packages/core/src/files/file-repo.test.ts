/*
 * Checks stored files from upload to text and project copies, against a real blob store in a trial
 * folder and a database in memory. Both are made anew before each test, so rows and remembered
 * texts don't carry over. The first group covers extraction, directly and through the repository,
 * which adds the remembering; the tests after it cover limits, token estimates and copies. PDFs
 * are written by hand as small strings, so no sample files are needed.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import { BlobStore } from "../store/blob-store.ts";
import type { Database } from "../store/database.ts";
import { openDatabase } from "../store/open-database.ts";
import { trialFolder } from "../trial-folder.ts";
import { canExtractText, extractText } from "./extract-text.ts";
import { FileRepo } from "./file-repo.ts";

let root: string;
let database: Database;
let blobs: BlobStore;
let files: FileRepo;
beforeEach(() => {
  root = trialFolder();
  database = openDatabase(":memory:");
  blobs = new BlobStore(database, root);
  files = new FileRepo(database, blobs);
  // The project that the copies are attached to further down.
  database.exec("INSERT INTO projects (id, name, created_at, updated_at) VALUES ('p', 'P', 1, 1)");
});

const upload = (content: string | Uint8Array, mime: string, name = "a") =>
  files.upload({ bytes: Buffer.from(content), name, mime, kind: "upload" });

/** A PDF with one line of text on each page. */
function pdf(...pages: string[]): Buffer {
  // Each page takes two objects, itself and its content, numbered from 10 so that they stay clear
  // of objects 1 to 3. The second page (index 1) is object 12 with its content in 13.
  const objects = pages.flatMap((line, index) => {
    const content = `BT /F 12 Tf 10 100 Td (${line}) Tj ET`;
    return [
      `${10 + 2 * index} 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]
        /Contents ${11 + 2 * index} 0 R/Resources<</Font<</F 3 0 R>>>>>> endobj`,
      `${11 + 2 * index} 0 obj <</Length ${content.length}>> stream\n${content}\nendstream endobj`,
    ];
  });
  const kids = pages.map((_, index) => `${10 + 2 * index} 0 R`).join(" ");
  // There is no cross-reference table, so the reader has to find the objects by scanning.
  return Buffer.from(`%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[${kids}]/Count ${pages.length}>> endobj
3 0 obj <</Type/Font/Subtype/Type1/BaseFont/Helvetica>> endobj
${objects.join("\n")}
trailer <</Root 1 0 R>>
%%EOF`);
}

describe("text", () => {
  test("of a PDF comes page by page, and broken ones fail without harm to others", async () => {
    // Both readings run at the same time, and `allSettled` keeps the failure of one from hiding
    // the result of the other.
    const [good, broken] = await Promise.allSettled([
      extractText(pdf("First", "", "Third"), "application/pdf"),
      extractText(Buffer.from("no PDF"), "application/pdf"),
    ]);
    // The empty page keeps its heading, so three line breaks follow it: one ends the heading, two
    // part the pages.
    const text = "--- page 1 ---\nFirst\n\n--- page 2 ---\n\n\n--- page 3 ---\nThird";
    expect(good).toMatchObject({ value: { text, truncated: false } });
    expect(broken).toMatchObject({ status: "rejected", reason: { message: expect.any(String) } });
    // The first page comes to exactly 20 characters with its heading. That isn't more than the
    // limit, so the second page is read too, and this is how the cut is noticed.
    expect(await extractText(pdf("First", "Second"), "application/pdf", 20)).toEqual({
      text: "--- page 1 ---\nFirst",
      truncated: true,
    });
  });

  test("of text types is decoded, whatever the bytes, and cut between characters", async () => {
    // The byte 0xff can't occur in UTF-8 and becomes the replacement character instead of an
    // error. The type is recognized although a parameter follows it.
    const json = await extractText(Buffer.from([0x41, 0xff]), "application/json; charset=utf-8");
    expect(json).toEqual({ text: "A\ufffd", truncated: false });
    // Each é takes two bytes, and the single x before them shifts them, so that the border at
    // 65,536 bytes falls inside one. The decoder has to carry the half over to the next piece.
    const long = `x${"é".repeat(100_000)}`;
    const whole = await extractText(Buffer.from(long), "text/plain");
    expect(whole.text === long && !whole.truncated).toBe(true);
    // The emoji is two units of the string's length, 3 and 4. A cut at 3 would leave half of it,
    // so it goes altogether.
    expect(await extractText(Buffer.from("ab😀"), "text/plain", 3)).toEqual({
      text: "ab",
      truncated: true,
    });
    await expect(extractText(Buffer.from(""), "image/png")).rejects.toThrow(
      "Cannot extract text from image/png",
    );
    expect(["image/svg+xml", "application/zip"].map(canExtractText)).toEqual([true, false]);
  });

  test.each([
    ["application/pdf", pdf("Report"), "--- page 1 ---\nReport"],
    ["text/plain", Buffer.from("The whole of the report"), "The whole of the report"],
  ])("of a stored file is read once, and again after a failure: %s", async (mime, bytes, text) => {
    // The spy still reads for real. It is set before the upload because the estimate made there is
    // the one read that counts.
    const read = vi.spyOn(blobs, "read");
    const file = await upload(bytes, mime);
    // The PDF's text has 21 characters and the plain one 23; a quarter of either rounds up to 6.
    expect(file.tokens).toBe(6);
    expect(await files.text(file, 17)).toEqual({ text: text.slice(0, 17), truncated: true });
    expect(await files.text(file)).toEqual({ text, truncated: false });
    expect(read).toHaveBeenCalledTimes(1);
    const missing = { blob: "ab".repeat(32), mime };
    await expect(files.text(missing)).rejects.toThrow("ENOENT");
    await expect(files.text(missing)).rejects.toThrow("ENOENT");
    // One read for the upload, and one for each failed attempt: a failure isn't remembered.
    expect(read).toHaveBeenCalledTimes(3);
  });
});

test("an upload is stored with an estimate of its text, up to 32 MiB", async () => {
  // The estimate covers the first 400,000 characters only, hence 100,000 tokens, while the size
  // counts all bytes.
  const long = await upload("x".repeat(400_001), "text/plain", "n".repeat(300));
  expect(long).toMatchObject({ tokens: 100_000, size: 400_001, name: "n".repeat(255) });
  expect((await upload("ten chars!", "text/markdown")).tokens).toBe(3);
  expect((await upload("x", "image/png")).tokens).toBeNull();
  // A PDF that can't be read is stored all the same, just without an estimate.
  expect((await upload("no PDF", "application/pdf")).tokens).toBeNull();
  // One byte too many; without its first byte it has exactly the size that is still allowed.
  const largest = new Uint8Array(32 * 1024 * 1024 + 1);
  await upload(largest.subarray(1), "image/png");
  const count = () => database.all("SELECT 1 FROM files").length;
  const before = count();
  await expect(upload(largest, "image/png")).rejects.toThrow("File is larger than 32 MB");
  expect(count()).toBe(before);
});

test("a project gets copies of its own", async () => {
  const file = await upload("notes", "text/plain");
  const first = await files.attachToProject(file.id, "p");
  const second = await files.attachToProject(file.id, "p");
  // Both copies may bear the same millisecond, and then the order of insertion decides.
  expect(await files.forProject("p")).toEqual([first, second]);
  expect(first).toMatchObject({ blob: file.blob, tokens: 2, kind: "project" });
  await files.removeFromProject("p", first.id);
  // The original belongs to no project, so this deletes nothing.
  await files.removeFromProject("p", file.id);
  expect(await files.forProject("p")).toEqual([second]);
  expect(await files.get(file.id)).toMatchObject({ ...file, projectId: null });
  await expect(files.attachToProject("none", "p")).rejects.toThrow("File not found");
});
