/*
 * Tests checkpoints on real files, through a runner that is built and started once for all tests.
 * Each test gets its own folder, database and clock. `ask` begins a turn, `change` captures a file
 * and then alters it, and `rewind` takes the files back to where they were before a turn.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, truncateSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { RpcError } from "@velmora/protocol/rpc/jsonrpc";
import { RunnerErrorCode } from "@velmora/protocol/runner";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { buildRunner } from "../../../runner/scripts/build.ts";
import { SessionRepo } from "../sessions/session-repo.ts";
import { BlobStore } from "../store/blob-store.ts";
import type { Database } from "../store/database.ts";
import { newId } from "../store/new-id.ts";
import { openDatabase } from "../store/open-database.ts";
import { hostRunnerBinary, RunnerClient } from "../workspaces/runner-client.ts";
import { type CheckpointFolder, Checkpoints } from "./checkpoints.ts";

let home: string;
let runner: RunnerClient;
beforeAll(async () => {
  home = mkdtempSync(join(tmpdir(), "velmora-checkpoints-"));
  await buildRunner(join(home, "runner"));
  const binaryPath = hostRunnerBinary(join(home, "runner"));
  // The folders of the single tests are made inside `home`, so this one root covers them all.
  runner = await RunnerClient.spawn({ binaryPath, roots: [home], env: process.env });
});
afterAll(async () => {
  // The runner's binary lies in the folder that is removed next, so it has to stop first.
  await runner.shutdown();
  rmSync(home, { recursive: true });
});

let root: string;
let folder: CheckpointFolder;
let database: Database;
let repo: SessionRepo;
let checkpoints: Checkpoints;
let now: number;
let session: string;

beforeEach(async () => {
  root = mkdtempSync(join(home, "work-"));
  folder = { id: "folder", root, pathSep: "/", runner };
  // The stores get functions that read this variable, so raising it moves the time for all of them
  // together.
  now = 1_000;
  database = openDatabase(":memory:");
  repo = new SessionRepo(database, () => now);
  const blobs = new BlobStore(database, join(home, "blobs"), () => now);
  checkpoints = new Checkpoints({ database, blobs, repo, now: () => now });
  session = (await repo.create({ mode: "code" })).id;
});

/** The person writes a message, with which a turn begins. */
async function ask(): Promise<string> {
  // Gives each turn a time of its own, the first one 1,001; the test of pruning depends on it.
  now++;
  const id = newId();
  // Follows the newest message, or starts the conversation with null, so that the turns form one
  // chain.
  const parentId = (await repo.getRow(session))?.headMessageId ?? null;
  const nothing = { model: null, usage: null, stopReason: null, error: null };
  const message = { ...nothing, id, sessionId: session, parentId, summarizesThroughId: null };
  await repo.insertMessage({ ...message, role: "user", kind: "normal", parts: [] });
  return id;
}

async function change(name: string, content: string | null, from = session): Promise<void> {
  // Has to come before the file is touched, since a checkpoint holds what was there until then.
  await checkpoints.capture(folder, from, name);
  if (content === null) rmSync(join(root, name));
  else await writeFile(resolve(root, name), content);
}

/**
 * Null means that the file doesn't exist, which an empty text wouldn't tell.
 */
const content = (name: string) =>
  existsSync(join(root, name)) ? readFileSync(join(root, name), "utf8") : null;
const rewind = (messageId: string) => checkpoints.rewind(session, messageId, async () => folder);

test("three turns that change one file can be undone back to any of them", async () => {
  await writeFile(join(root, "notes.md"), "at first");
  const turns: string[] = [];
  const texts = ["one", "two", "three"];
  // Each turn captures the file twice, but undoing it must lead to the state before its first
  // change: undoing the third gives "two", not "half of three".
  for (const text of texts) {
    turns.push(await ask());
    await change("notes.md", `half of ${text}`);
    await change("notes.md", text);
  }
  const [first = "", second = "", third = ""] = turns;
  // The last step goes to the third turn again after everything was undone, so a rewind must not
  // use up the checkpoints of later turns.
  for (const [message, expected] of [
    [third, "two"],
    [second, "one"],
    [first, "at first"],
    [third, "two"],
  ] as const) {
    expect(await rewind(message)).toEqual([join(root, "notes.md")]);
    expect(content("notes.md")).toBe(expected);
  }
  await expect(rewind("elsewhere")).rejects.toThrow("That message is not in this conversation.");
});

test("files that a turn made go, and files that it deleted come back with their bytes", async () => {
  // The byte 255 never occurs in UTF-8, so the content would come back damaged if it were handled
  // as text.
  const binary = Buffer.from([0, 255, 10, 13]);
  mkdirSync(join(root, "sub"));
  await writeFile(join(root, "sub/data"), binary);
  await writeFile(join(root, "other.md"), "of an earlier turn");
  // This change belongs to an earlier turn than the one undone, so "kept" must stay.
  await ask();
  await change("other.md", "kept");
  const turn = await ask();
  await change("new.md", "new");
  await change("gone already.md", "x");
  await change("sub/data", null);
  // With the folder gone as well, the rewind has to make it again before it can put the file back.
  rmSync(join(root, "sub"), { recursive: true });
  // The rewind wants this file gone and must not fail when it already is.
  rmSync(join(root, "gone already.md"));
  await rewind(turn);
  expect([content("new.md"), content("other.md")]).toEqual([null, "kept"]);
  expect(readFileSync(join(root, "sub/data"))).toEqual(binary);
});

test("a sub-agent's changes count for the conversation, by turn and in order", async () => {
  await writeFile(join(root, "a"), "1");
  const first = await ask();
  const agent = await repo.create({ mode: "code", parentSessionId: session });
  // Two levels below the conversation, so its changes must be traced up through both parents to
  // count for the first turn.
  const nested = await repo.create({ mode: "code", parentSessionId: agent.id });
  await change("b", "new", nested.id);
  await change("a", "2");
  const second = await ask();
  // Given as an absolute path this time, yet it must be listed under the same path as the bare
  // name.
  await change(join(root, "a"), "3");
  const [a, b] = [join(root, "a"), join(root, "b")];
  expect(await checkpoints.list(session)).toEqual([
    { messageId: first, paths: [b, a] },
    { messageId: second, paths: [a] },
  ]);

  // A checkpoint that names no workspace is still found for "folder", and it is the single one
  // found for "elsewhere".
  database.exec("UPDATE checkpoints SET workspace_id = NULL WHERE path LIKE '%/b'");
  // Of a file that changed in several turns only the oldest state counts: "1" for `a`, not "2".
  // For `b` it is null, as the file was new.
  const versions = await checkpoints.firstVersions(session, "folder");
  const texts = await Promise.all(versions.map(({ before }) => before()));
  expect(versions.map(({ path }, index) => [path, texts[index]])).toEqual([
    [b, null],
    [a, "1"],
  ]);
  expect(await checkpoints.firstVersions(session, "elsewhere")).toHaveLength(1);

  // The clock goes from 1,002 to exactly two days later. The first turn, at 1,001, is now just
  // over the limit, while the second, at 1,002, lies right on it and stays.
  now += 2 * 86_400_000;
  await checkpoints.prune(2);
  expect((await checkpoints.list(session)).map(({ messageId }) => messageId)).toEqual([second]);
});

test("folders, huge files and changes outside of a turn aren't recorded", async () => {
  await checkpoints.capture(folder, session, "before any message");
  await ask();
  await writeFile(join(root, "huge"), "");
  // One byte more than 16 MiB. Truncating upwards gives the file its size without writing that
  // much content.
  truncateSync(join(root, "huge"), 16 * 1024 * 1024 + 1);
  await checkpoints.capture(folder, session, "huge");
  await checkpoints.capture(folder, session, ".");
  expect(await checkpoints.list(session)).toEqual([]);
});

test("only a file that surely doesn't exist counts as missing", async () => {
  // If this error passed for a missing file, the checkpoint would say that there was none, and a
  // rewind would delete the person's file.
  const lost = new RpcError(RunnerErrorCode.Internal, "The connection was lost");
  const cutOff = {
    ...folder,
    runner: { call: () => Promise.reject(lost) } as unknown as RunnerClient,
  };
  const turn = await ask();
  await expect(checkpoints.capture(cutOff, session, "a")).rejects.toBe(lost);
  expect(await checkpoints.list(session)).toEqual([]);
  await change("a", "new");
  // A rewind, too, must hand on the failure instead of taking the file for missing.
  await expect(checkpoints.rewind(session, turn, async () => cutOff)).rejects.toBe(lost);
});
