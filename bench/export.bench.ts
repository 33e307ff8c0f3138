/*
 * Measures what a person's data export costs everybody else: the memory it takes for a gigabyte of
 * files, and the longest time it blocks the event loop for long conversations. For the memory,
 * this module starts itself again as a child process, which exports the prepared folder and sends
 * back its growth. The pause is measured in this process, next to the time for branching one
 * conversation. All the data belongs to the user 'ada', who has to be inserted first.
 */
import { fork } from "node:child_process";
import { randomFillSync } from "node:crypto";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { monitorEventLoopDelay } from "node:perf_hooks";
import { exportStream } from "@velmora/core/privacy/export-entries";
import { newMessage } from "@velmora/core/sessions/new-message";
import { SessionRepo } from "@velmora/core/sessions/session-repo";
import { BlobStore } from "@velmora/core/store/blob-store";
import { newId } from "@velmora/core/store/new-id";
import { openDatabase } from "@velmora/core/store/open-database";
import type { Figure } from "./figure.ts";

const conversations = 25;
const messages = 400;
/**
 * 64 files of 16 MiB make 1,073,741,824 bytes, the number that the memory ratio divides by.
 */
const files = 64;
const fileBytes = 16 * 1024 * 1024;

const open = (folder: string) => {
  const database = openDatabase(join(folder, "velmora.db"));
  return { database, blobs: new BlobStore(database, join(folder, "blobs")) };
};

const addAda = `INSERT INTO users (id, username, role, password_hash, created_at, updated_at)
  VALUES ('ada', 'ada', 'user', '', 1, 1)`;

/** Stores a gigabyte of files for one person; every fourth is of a kind that gets compressed. */
async function storeFiles(folder: string): Promise<void> {
  const { database, blobs } = open(folder);
  database.exec(addAda);
  // One buffer serves all files. Each `put` is awaited before the buffer is filled anew, so no
  // file gets the bytes of the next.
  const bytes = Buffer.alloc(fileBytes);
  for (let index = 0; index < files; index++) {
    // Files 0, 4, 8 and so on are text, 16 in all; the other 48 are random bytes, which do not
    // compress.
    const isText = index % 4 === 0;
    // The index in the line makes each text different, and so its hash as well.
    if (isText) bytes.fill(`line ${index} of a long report\n`);
    else randomFillSync(bytes);
    const mime = isText ? "text/plain" : "image/png";
    const { sha256 } = await blobs.put(bytes, mime);
    database.run(
      `INSERT INTO files (id, user_id, blob, name, mime, size, kind, created_at)
        VALUES (?, 'ada', ?, ?, ?, ?, 'upload', 1)`,
      newId(),
      sha256,
      `file ${index}`,
      mime,
      fileBytes,
    );
  }
  database.close();
}

/** Exports as the backend does, in a process that has done nothing else; answers how it grew. */
async function exportFiles(folder: string): Promise<number> {
  const { database, blobs } = open(folder);
  // Read after the database is open, so that opening it is not counted as growth.
  const before = process.memoryUsage.rss();
  let largest = before;
  // Looks every 5 ms while the export leaves the event loop free, and keeps the largest size seen
  // rather than the last.
  const look = setInterval(() => {
    largest = Math.max(largest, process.memoryUsage.rss());
  }, 5);
  await blobs.putStream(exportStream(database, blobs, "ada"), "application/zip");
  clearInterval(look);
  return largest - before;
}

/** Stores long conversations for one person; answers one of them. */
async function storeConversations(repo: SessionRepo): Promise<string> {
  // 29 characters, 300 times: 8,700 for a message and about 3.5 million for a conversation of 400.
  const text = "A line of a long tool result\n".repeat(300);
  let last = "";
  for (let count = 0; count < conversations; count++) {
    last = (await repo.create({ mode: "chat", userId: "ada" })).id;
    for (let index = 0; index < messages; index++) {
      const parts = [{ type: "text", text } as const];
      await repo.appendMessage(newMessage(last, { role: "tool", parts }));
    }
  }
  return last;
}

/** The longest that everybody else waits while `work` goes on, in milliseconds. */
async function longestPause(work: () => Promise<unknown>): Promise<number> {
  const delay = monitorEventLoopDelay({ resolution: 1 });
  delay.enable();
  await work();
  delay.disable();
  // The histogram counts in nanoseconds: 12,000,000 become 12 ms.
  return delay.max / 1e6;
}

export const figures: readonly Figure[] = [
  {
    name: "export of 1 GB, memory growth",
    unit: "MB",
    aim: 0.1,
    better: "lower",
    measure: async () => {
      const folder = mkdtempSync(join(tmpdir(), "velmora-export-"));
      try {
        await storeFiles(folder);
        // The child starts with small memory of its own; here, what `storeFiles` left behind would
        // blur the growth.
        const [growth] = await once(fork(import.meta.filename, [folder]), "message");
        // A growth of 107 million bytes gives 107 MB and a ratio of about 0.1, just the aim.
        return { value: growth / 1e6, ratio: growth / (files * fileBytes) };
      } finally {
        rmSync(folder, { recursive: true });
      }
    },
  },
  {
    name: "export of long conversations, longest pause for others",
    unit: "ms (ratio to reading one of them)",
    aim: 3,
    better: "lower",
    measure: async () => {
      const folder = mkdtempSync(join(tmpdir(), "velmora-export-"));
      const { database, blobs } = open(folder);
      database.exec(addAda);
      const repo = new SessionRepo(database);
      const id = await storeConversations(repo);
      let value = Number.POSITIVE_INFINITY;
      let bare = Number.POSITIVE_INFINITY;
      for (let run = 0; run < 5; run++) {
        const start = performance.now();
        // The bare side: one conversation branched, timed from start to end.
        await repo.branch(id);
        bare = Math.min(bare, performance.now() - start);
        // A stream can be read only once, so every run makes its own.
        const archive = exportStream(database, blobs, "ada");
        value = Math.min(value, await longestPause(() => blobs.putStream(archive, "")));
      }
      database.close();
      rmSync(folder, { recursive: true });
      return { value, ratio: value / bare };
    },
  },
];

const [, , folder] = process.argv;
// Runs just in the child: a mere import is not the main module, and without a folder there is
// nothing to export.
if (import.meta.main && folder) process.send?.(await exportFiles(folder));
