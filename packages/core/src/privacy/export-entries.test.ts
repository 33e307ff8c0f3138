/*
 * Builds a person's data through the real repositories and a blob store in a trial folder, exports
 * it as `ada`, and reads the finished ZIP back to compare names and contents. `ben` exists so that
 * another person's rows could show up if a query forgot the owner. `say` appends messages and
 * `documentPart` stores the blob that a message then refers to, so the blob has to come first.
 */
import { rmSync } from "node:fs";
import { buffer } from "node:stream/consumers";
import type { Message, Part } from "@velmora/protocol/messages";
import { readZip } from "@velmora/testkit/read-zip";
import { beforeEach, expect, test } from "vitest";
import { ArtifactRepo } from "../artifacts/artifact-repo.ts";
import { FileRepo } from "../files/file-repo.ts";
import { SessionRepo } from "../sessions/session-repo.ts";
import { BlobStore } from "../store/blob-store.ts";
import type { Database } from "../store/database.ts";
import { newId } from "../store/new-id.ts";
import { openDatabase } from "../store/open-database.ts";
import { trialFolder } from "../trial-folder.ts";
import { type ExportLimits, exportStream } from "./export-entries.ts";

let root: string;
let database: Database;
let blobs: BlobStore;
let sessions: SessionRepo;
beforeEach(() => {
  root = trialFolder();
  database = openDatabase(":memory:");
  blobs = new BlobStore(database, root);
  sessions = new SessionRepo(database);
  for (const id of ["ada", "ben"]) {
    database.run(
      `INSERT INTO users (id, username, role, password_hash, created_at, updated_at)
        VALUES (?1, ?1, 'user', '', 1, 1)`,
      id,
    );
  }
});

/**
 * Holds the whole archive in memory. A name that isn't in it gives undefined as text and null as
 * JSON.
 */
async function exported(limits?: ExportLimits) {
  const files = readZip(await buffer(exportStream(database, blobs, "ada", limits)));
  return {
    names: [...files.keys()],
    text: (name: string) => files.get(name)?.toString(),
    json: (name: string) => JSON.parse(files.get(name)?.toString() ?? "null"),
  };
}

/** Adds a message below `parentId`, or at the end of the active branch. */
async function say(
  sessionId: string,
  parts: Part[],
  given: Partial<Message> = {},
): Promise<string> {
  const id = newId();
  // Read before the insert, so that a message continues from the current head; a `parentId` in
  // `given` is spread later and wins, which is how a second branch starts.
  const parentId = (await sessions.getRow(sessionId))?.headMessageId ?? null;
  await sessions.insertMessage({
    ...{ id, sessionId, parentId, role: "user", kind: "normal", parts },
    ...{ model: null, usage: null, stopReason: null, error: null, summarizesThroughId: null },
    ...given,
  });
  return id;
}

const text = (content: string): Part => ({ type: "text", text: content });
/**
 * Stores the content as a blob without a row in `files`, so the export puts it under
 * `attachments/` and not under `files/`.
 */
const documentPart = async (content: string, name: string): Promise<Part> => {
  const { sha256 } = await blobs.putText(content);
  return { type: "document", blob: sha256, mime: "text/plain", name };
};

test("a person without data gets four empty lists", async () => {
  const { names, text } = await exported();
  expect(names).toEqual(["conversations.json", "projects.json", "memory.json", "attachments.json"]);
  expect(names.map(text)).toEqual(["[]", "[]", "[]", "[]"]);
});

test("everything that the person owns is in the archive, each attachment once", async () => {
  const files = new FileRepo(database, blobs);
  const bytes = Buffer.from("uploaded");
  const file = await files.upload({
    ...{ bytes, name: "a/b.txt", mime: "text/plain", kind: "upload", userId: "ada" },
  });
  // The same bytes under another owner: the name `c` must not turn up in ada's archive.
  await files.upload({ bytes, name: "c", mime: "text/plain", kind: "upload", userId: "ben" });

  // Only plain letters, digits and a few signs survive in a file name, so this title becomes `ber
  // uns`; the JSON and the Markdown keep it whole.
  const { id } = await sessions.create({ mode: "chat", userId: "ada", title: "Über: uns!" });
  await sessions.create({ mode: "chat", userId: "ada", temporary: "private" });
  await sessions.create({ mode: "chat", userId: "ben" });
  const artifacts = new ArtifactRepo(database);
  const page = await artifacts.create({
    ...{ sessionId: id, identifier: "p", type: "react", title: "Page", language: null },
    ...{ content: "one", messageId: null },
  });
  await artifacts.addVersion(page, "two", null);

  // The first document is already in the archive as an upload and gets no second copy. The other
  // two share a name but not their content, so neither may replace the other.
  const first = await say(id, [
    text("Look"),
    { type: "document", blob: file.blob, mime: "text/plain", name: "b.txt" },
    await documentPart("one report", "report.txt"),
    await documentPart("another report", "report.txt"),
  ]);
  const image = await blobs.put(Buffer.from("pixels"), "image/svg+xml");
  // A well-formed hash that was never stored, for the case of a file that is gone.
  const gone = "ab".repeat(32);
  await say(id, [text("No")], { role: "assistant" });
  const answer = await say(
    id,
    [text("Yes"), { type: "tool_call", id: "1", name: "Draw", input: {} }, text("Done")],
    { role: "assistant", parentId: first },
  );
  await say(id, [
    {
      type: "tool_result",
      callId: "1",
      content: [{ type: "image", blob: image.sha256, mime: "image/svg+xml" }],
      saved: { blob: gone, mime: "video/mp4" },
    },
  ]);
  // Makes `answer` the end of the active branch. The Markdown then leaves out "No", which is on
  // the other branch, and the tool result below; the JSON still has all four messages.
  await sessions.update(id, { headMessageId: answer });
  database.exec(`
    INSERT INTO projects (id, name, user_id, created_at, updated_at) VALUES ('p', 'P', 'ada', 1, 2);
    INSERT INTO memory_entries (id, user_id, section, title, sensitive, created_at, updated_at)
      VALUES ('m', 'ada', 'topic', 'Tea', 1, 1, 1);
  `);

  const archive = await exported();
  const stem = `ber uns-${id.slice(0, 8)}`;
  const svg = `attachments/${stem}/004-${image.sha256.slice(0, 8)}.svg`;
  expect(archive.names).toEqual([
    `files/${file.id}-a_b.txt`,
    `conversations/${stem}.md`,
    `artifacts/Page-${page.id.slice(0, 8)}-v1.jsx`,
    `artifacts/Page-${page.id.slice(0, 8)}-v2.jsx`,
    `attachments/${stem}/001-report.txt`,
    `attachments/${stem}/001-report (2).txt`,
    svg,
    "conversations.json",
    "projects.json",
    "memory.json",
    "attachments.json",
  ]);
  expect(archive.text(`attachments/${stem}/001-report (2).txt`)).toBe("another report");
  expect(archive.text(`conversations/${stem}.md`)).toBe(
    "# Über: uns!\n\n## You\n\nLook\n\n## Assistant\n\nYes\n\n*Used Draw*\n\nDone\n",
  );
  const conversations = archive.json("conversations.json");
  expect(conversations).toMatchObject([
    { id, title: "Über: uns!", mode: "chat", messages: await sessions.allMessages(id) },
  ]);
  // The export puts this list together from pieces, so its text is compared with what
  // `JSON.stringify` makes of the whole.
  expect(archive.text("conversations.json")).toBe(JSON.stringify(conversations, null, 2));
  expect(archive.json("projects.json")).toMatchObject([{ id: "p", createdAt: 1 }]);
  expect(archive.json("memory.json")).toMatchObject([{ title: "Tea", sensitive: true }]);
  const manifest = archive.json("attachments.json");
  expect(manifest[0]).toEqual({
    ...{ conversation: id, title: "Über: uns!", message: first, kind: "document" },
    ...{ sha256: file.blob, mime: "text/plain", name: "b.txt" },
    file: `files/${file.id}-a_b.txt`,
  });
  // Records 0 to 2 are the documents of the first message; the tool result follows with its image
  // and the missing video.
  expect(manifest.slice(3)).toMatchObject([
    { kind: "result", file: svg },
    { kind: "saved", file: null, omitted: "no longer stored" },
  ]);
});

test("what doesn't fit is listed, and smaller files after it still go in", async () => {
  const { id } = await sessions.create({ mode: "chat", userId: "ada", title: "日本" });
  await say(id, [await documentPart("x".repeat(11), "large"), await documentPart("small", "s")]);
  // The first document has 11 bytes and the limit is 10, so it is refused without using up any
  // room; the 5 bytes of the second still fit.
  const roomy = await exported({ entries: 100, bytes: 10 });
  const file = `attachments/untitled-${id.slice(0, 8)}/001-s`;
  expect(roomy.json("attachments.json")).toMatchObject([
    { name: "large", file: null, omitted: "the archive is full" },
    { name: "s", file },
  ]);
  // The Markdown counts as the first entry and `large` as the second, so `s` is refused. The four
  // lists are written regardless, which makes six names.
  const counted = await exported({ entries: 2, bytes: 100 });
  expect(counted.names).toHaveLength(6);
  expect(counted.json("attachments.json")[1].omitted).toBe("the archive is full");
});

test("a file lost from the disk fails the export", async () => {
  const { id } = await sessions.create({ mode: "chat", userId: "ada" });
  await say(id, [await documentPart("lost", "lost")]);
  // The database still knows the blob, so it passes as stored and fails only when its bytes are
  // read. That has to break the archive and not leave a gap in it.
  rmSync(root, { recursive: true });
  await expect(exported()).rejects.toThrow("ENOENT");
});
