/*
 * These tests fill an in-memory SQLite database through storeGenerated and read it back with
 * generatedImagesFor. The first walks page after page, handing each answer's next on as before
 * until it is null. The second checks the filters, the byte total and the fields that each kind of
 * item gets.
 */
import { expect, onTestFinished, test } from "vitest";
import { openDatabase } from "../store/open-database.ts";
import { type GeneratedItem, storeGenerated } from "./making/store-generated.ts";
import { generatedImagesFor, type LibraryPage } from "./media-library.ts";

/**
 * Each item is spread over the defaults, so a case names only what matters to it. The reader that
 * comes back asks for two items a page unless told otherwise.
 */
function library(items: readonly Partial<GeneratedItem>[]) {
  const database = openDatabase(":memory:");
  onTestFinished(() => database.close());
  database.exec(`INSERT INTO users (id, username, role, password_hash, created_at, updated_at)
    VALUES ('ada', 'ada', 'user', '', 0, 0);
    INSERT INTO sessions (id, mode, title, created_at, updated_at, user_id)
    VALUES ('s', 'chat', 'Coast', 0, 0, 'ada')`);
  for (const item of items) {
    storeGenerated(database, {
      ...{ blob: "0123456789ab", mime: "image/png", width: 8, height: 8, size: 5, prompt: "" },
      ...{ ref: "paint/a/b", modelName: "B", userId: "ada", sessionId: "s", messageId: "m" },
      ...{ callId: "c", params: {}, hidden: false, createdAt: 0 },
      ...item,
    });
  }
  return (page: Partial<LibraryPage> = {}) =>
    generatedImagesFor(database, "ada", { limit: 2, ...page });
}

// With a limit of 2, the times 30 20 20 10 would be cut between the two 20s, so the first page
// grows to three. For 20 20 20 the extra row read still announces a further page, which then comes
// back empty.
test.each([
  [
    [30, 20, 10],
    ["30 20", "10"],
  ],
  [
    [30, 20, 20, 10],
    ["30 20 20", "10"],
  ],
  [
    [20, 20, 20],
    ["20 20 20", ""],
  ],
  [[20, 10], ["20 10"]],
])("items at %o come in the pages %o", (times, expected) => {
  const read = library(times.map((createdAt) => ({ createdAt })));
  const pages: string[] = [];
  // Undefined stands for the first page and null for the end; the fallback to 0 only satisfies the
  // type, since the loop stops at null.
  let before: number | null | undefined;
  do {
    const { items, next } = read(before === undefined ? {} : { before: before ?? 0 });
    pages.push(items.map(({ createdAt }) => createdAt).join(" "));
    before = next;
  } while (before !== null);
  expect(pages).toEqual(expected);
});

test("the library is searched by prompt, kind and model, without temporary chats", () => {
  const speakers = [
    { name: "Ann", voice: "amber" },
    { name: "Bo", voice: "birch" },
  ];
  const read = library([
    { prompt: "100% wool", createdAt: 3 },
    { prompt: "100 sheep", kind: "video", seconds: 5, audio: false, ref: "film/x", createdAt: 2 },
    { kind: "audio", seconds: 2, params: { audioKind: "speech", speakers }, createdAt: 1 },
    { prompt: "100% secret", hidden: true },
  ]);
  const found = (page: Partial<LibraryPage>) =>
    read({ limit: 9, ...page }).items.map(({ createdAt }) => createdAt);
  expect(found({ query: "100% W" })).toEqual([3]);
  // As a LIKE wildcard the underscore would match the character after 100 in two prompts, so an
  // empty answer shows that it is taken literally.
  expect(found({ query: "100_" })).toEqual([]);
  expect(found({ kind: "video" })).toEqual([2]);
  expect(found({ ref: "paint/a/b" })).toEqual([3, 1]);
  expect(found({ ref: "paint" })).toEqual([3, 2, 1]);
  const { items, totalBytes } = read({ limit: 9, query: "nothing" });
  // Three visible items of 5 bytes make 15: the total ignores the query but leaves out the hidden
  // item.
  expect([items, totalBytes]).toEqual([[], 15]);
  expect(read({ limit: 9 }).items).toMatchObject([
    { id: "img_01234567", ref: "paint/a/b", sessionTitle: "Coast" },
    { id: "vid_01234567", kind: "video", seconds: 5, audio: false },
    { id: "aud_01234567", kind: "audio", audioKind: "speech", voice: "Ann: amber, Bo: birch" },
  ]);
});
