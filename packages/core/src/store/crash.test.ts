import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { expect, test } from "vitest";
import { SessionRepo } from "../sessions/session-repo.ts";
import { trialFolder } from "../trial-folder.ts";
import { BlobStore } from "./blob-store.ts";
import { openDatabase } from "./open-database.ts";

/** More of them, for a longer look: `KILLS=50 vitest run …/crash.test.ts`. */
const KILLS = Number(process.env.KILLS ?? 5);

/** However busy the machine is, the writer gets these lines out before its time runs. */
const LINES_FIRST = 3;

const here = (file: string) => JSON.stringify(join(import.meta.dirname, file));

/** Writes messages, forks and files as fast as it can, and names each once it is stored. */
const writer = `
  import { SessionRepo } from ${here("../sessions/session-repo.ts")};
  import { BlobStore } from ${here("blob-store.ts")};
  import { openDatabase } from ${here("open-database.ts")};
  const [folder, run] = process.argv.slice(1);
  const database = openDatabase(folder + "/velmora.db");
  const repo = new SessionRepo(database);
  const blobs = new BlobStore(database, folder + "/blobs");
  const { id: sessionId } = await repo.create({ mode: "chat" });
  let parentId = null;
  for (let index = 0; ; index++) {
    const text = ("run " + run + " message " + index + " ").repeat(200);
    const { sha256 } = await blobs.putText(text);
    console.log("blob", sha256);
    const id = run + "-" + index;
    await repo.insertMessage({
      id, sessionId, parentId, role: "user", kind: "normal",
      parts: [{ type: "text", text }, { type: "image", mime: "image/png", blob: sha256 }],
      model: null, usage: null, stopReason: null, error: null, summarizesThroughId: null,
    });
    console.log("message", id);
    parentId = id;
    if (index % 10 === 9) console.log("fork", (await repo.fork(sessionId)).id, index + 1);
  }
`;

/** Lets the writer run for a moment and kills it; answers the lines that it got out. */
async function writeAndKill(folder: string, run: number): Promise<string[]> {
  const child: ChildProcess = spawn(
    process.execPath,
    ["--input-type=module", "--eval", writer, folder, String(run)],
    { stdio: ["ignore", "pipe", "inherit"] },
  );
  if (!child.stdout) throw new Error("The writer has no output");
  const lines: string[] = [];
  createInterface(child.stdout).on("line", (line) => {
    // A different moment each time, so that it falls into every kind of write.
    const killSoon = () => setTimeout(() => child.kill("SIGKILL"), 20 + ((run * 37) % 150));
    if (lines.push(line) === LINES_FIRST) killSoon();
  });
  await once(child, "close");
  return lines;
}

test("killing the backend while it writes loses nothing that was answered as stored", async () => {
  const folder = trialFolder();
  for (let run = 0; run < KILLS; run++) {
    const answered = await writeAndKill(folder, run);
    expect(answered.length).toBeGreaterThanOrEqual(LINES_FIRST);

    const database = openDatabase(join(folder, "velmora.db"));
    const repo = new SessionRepo(database);
    const blobs = new BlobStore(database, join(folder, "blobs"));
    expect(database.all("PRAGMA integrity_check")).toEqual([{ integrity_check: "ok" }]);
    database.exec("INSERT INTO messages_fts (messages_fts, rank) VALUES ('integrity-check', 1)");
    for (const line of answered) {
      const [kind, id = "", length] = line.split(" ");
      if (kind === "blob") expect((await blobs.read(id)).length).toBe(blobs.info(id)?.size);
      if (kind === "message") expect(await repo.getMessage(id)).toBeDefined();
      if (kind === "fork") expect((await repo.branch(id)).messages).toHaveLength(Number(length));
    }
    // A write that was cut off left nothing: neither half a copy nor a message without its head.
    const halfWritten = `SELECT id FROM sessions
      WHERE head_message_id IS NULL AND id IN (SELECT session_id FROM messages)`;
    expect(database.all(halfWritten)).toEqual([]);
    database.close();
  }
}, 300_000);
