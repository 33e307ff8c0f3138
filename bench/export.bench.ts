import { fork } from "node:child_process";
import { randomFillSync } from "node:crypto";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { exportStream } from "@velmora/core/privacy/export-entries";
import { BlobStore } from "@velmora/core/store/blob-store";
import { newId } from "@velmora/core/store/new-id";
import { openDatabase } from "@velmora/core/store/open-database";
import type { Figure } from "./figure.ts";

const files = 64;
const fileBytes = 16 * 1024 * 1024;

const open = (folder: string) => {
  const database = openDatabase(join(folder, "velmora.db"));
  return { database, blobs: new BlobStore(database, join(folder, "blobs")) };
};

/** Stores a gigabyte of files for one person; every fourth is of a kind that gets compressed. */
async function storeFiles(folder: string): Promise<void> {
  const { database, blobs } = open(folder);
  database.exec(`INSERT INTO users (id, username, role, password_hash, created_at, updated_at)
    VALUES ('ada', 'ada', 'user', '', 1, 1)`);
  const bytes = Buffer.alloc(fileBytes);
  for (let index = 0; index < files; index++) {
    const isText = index % 4 === 0;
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
  const before = process.memoryUsage.rss();
  let largest = before;
  const look = setInterval(() => {
    largest = Math.max(largest, process.memoryUsage.rss());
  }, 5);
  await blobs.putStream(exportStream(database, blobs, "ada"), "application/zip");
  clearInterval(look);
  return largest - before;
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
        const [growth] = await once(fork(import.meta.filename, [folder]), "message");
        return { value: growth / 1e6, ratio: growth / (files * fileBytes) };
      } finally {
        rmSync(folder, { recursive: true });
      }
    },
  },
];

const [, , folder] = process.argv;
if (import.meta.main && folder) process.send?.(await exportFiles(folder));
