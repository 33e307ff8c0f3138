/*
 * Follows attachments from the picked file through upload and draft to the parts of a message, and
 * back again. Uploads are scripted functions and the storage keeps nothing, so the tests need no
 * server. The last two tests cover quotes and the guessing of media types.
 */
import type { FileRef } from "@velmora/protocol/workspaces";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { addAttachments } from "./add-attachments.ts";
import { AttachmentStore } from "./attachment-store.ts";
import { DraftStore } from "./draft-store.ts";
import { guessMime } from "./file-types.ts";
import { attachedParts, attachmentsOfParts, withQuote } from "./message-attachments.ts";

beforeAll(() => void vi.stubGlobal("document", { baseURI: "https://velmora.example/" }));
afterAll(() => void vi.unstubAllGlobals());

const uploaded = (name: string, mime: string): FileRef => ({
  ...{ id: "f", name, mime, size: 3, blob: "ab12", tokens: null, createdAt: 0 },
  kind: "upload",
});
const upload = async (file: File, mime: string) => uploaded(file.name, mime);
/**
 * Nothing can be read back from this storage, so stores share a draft only when they are given the
 * same `DraftStore`.
 */
const noStorage = () => new DraftStore(() => ({ getItem: () => null, setItem: () => undefined }));

test("files are sent as what they are, and what fails stays with its reason", async () => {
  const store = new AttachmentStore("new", noStorage());
  const picture = new File(["png"], "", { type: "image/png" });
  // A plain object with a size is enough, since the file is refused before anything reads it.
  const huge = { name: "film.mov", type: "video/quicktime", size: 40 * 1024 * 1024 } as File;
  await addAttachments(store, [picture, new File(["a\nb\n"], "notes.md"), huge], upload);
  await addAttachments(store, [new File(["x"], "lost.txt")], async () => {
    throw new Error("Connection closed");
  });
  // "a\nb\n" counts as 3 lines because the split leaves an empty piece after the last break. The
  // text whose upload failed still has its count.
  expect(store.items.map(({ name, error, lines }) => [name, error, lines])).toEqual([
    ["Pasted file", undefined, undefined],
    ["notes.md", undefined, 3],
    ["film.mov", "Larger than 32 MB", undefined],
    ["lost.txt", "Connection closed", 1],
  ]);
  // Quotes come first, and the two failed files are left out.
  expect(attachedParts(["as you said"], store.items)).toEqual([
    { type: "context", text: "", notice: { kind: "quote", text: "as you said" } },
    { type: "image", mime: "image/png", blob: "ab12" },
    { type: "document", mime: "text/markdown", blob: "ab12", name: "notes.md" },
  ]);
});

test("an upload that began before the account was known ends in that account's draft", async () => {
  const drafts = noStorage();
  const unnamed = new AttachmentStore(null, drafts);
  const stored = new AttachmentStore("ada|new", drafts);
  // The promise stays open so that the move happens in the middle of the upload.
  const { promise, resolve } = Promise.withResolvers<FileRef>();
  const adding = addAttachments(unnamed, [new File(["x"], "a.pdf")], () => promise);
  // The upload still holds `unnamed`, whose later updates are passed on to `stored`.
  unnamed.moveInto(stored);
  expect(stored.items).toMatchObject([{ name: "a.pdf", status: "uploading" }]);
  resolve(uploaded("a.pdf", "application/pdf"));
  await adding;
  expect(stored.items).toMatchObject([{ name: "a.pdf", status: "ready" }]);
  // Only items with an uploaded file are written to the draft, so a new store finding this one
  // shows that the finished upload was saved.
  expect(new AttachmentStore("ada|new", drafts).items).toMatchObject([{ name: "a.pdf" }]);
});

test("a sent message's files come back to be sent again", () => {
  const parts = [
    { type: "image", mime: "image/jpeg", blob: "cd" },
    { type: "document", mime: "application/pdf", blob: "ef", name: "plan.pdf" },
  ] as const;
  const items = attachmentsOfParts(parts);
  // An image part carries no name, so one is made from its media type. It isn't sent again, as the
  // parts come out equal.
  expect(items.map(({ name }) => name)).toEqual(["Image.jpeg", "plan.pdf"]);
  expect(attachedParts([], items)).toEqual(parts);
});

test("quotes: none empty, none twice, at most five of 4,000 characters", () => {
  // " a " repeats "a" once trimmed, the blank one is dropped and the long one is cut to 4,000.
  // With five held, a sixth doesn't push out the first.
  const quotes = ["a", " a ", "  ", "b".repeat(5000), "c", "d", "e", "f"].reduce<readonly string[]>(
    withQuote,
    [],
  );
  expect(quotes.map(({ length }) => length)).toEqual([1, 4000, 1, 1, 1]);
});

// Upper-case extensions count, a type given by the file wins over an unknown extension, and a name
// without a dot has no extension.
test.each([
  ["plan.PDF", "", "application/pdf"],
  ["readme.markdown", "", "text/markdown"],
  ["main.go", "", "text/plain"],
  ["photo.bin", "image/png", "image/png"],
  ["pdf", "", "application/octet-stream"],
])("the media type of %s", (name, type, mime) => {
  expect(guessMime({ name, type })).toBe(mime);
});
