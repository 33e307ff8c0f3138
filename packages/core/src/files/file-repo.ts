/*
 * Keeps the records of stored files in the `files` table, while their bytes lie in the blob store
 * under their hash. An upload is checked for size, stored as a blob, read for a token estimate and
 * only then recorded, so a failure on the way leaves no row. Several rows can point to one blob,
 * which is how a project gets its copy without the bytes being stored again. New rows all pass
 * through `#insert`, which cuts the name and gives the id and the time.
 */
import type { FileRef } from "@velmora/protocol/workspaces";
import { cutText } from "../cut-text.ts";
import type { BlobStore } from "../store/blob-store.ts";
import type { Database } from "../store/database.ts";
import { newId } from "../store/new-id.ts";
import { type Fields, RecordTable } from "../store/record-table.ts";
import { BlobTexts } from "./blob-texts.ts";
import { canExtractText, type ExtractedText, estimateTokens } from "./extract-text.ts";

const MAX_UPLOAD_BYTES = 32 * 1024 * 1024;
const LONGEST_NAME = 255;

/** A stored file: whose it is and where it belongs. Its bytes are a blob, which others may share. */
export interface FileRow extends FileRef {
  readonly userId: string | null;
  readonly sessionId: string | null;
  readonly messageId: string | null;
  /** The project whose knowledge it is. */
  readonly projectId: string | null;
}

/**
 * What the caller decides about a new file. A place left out, undefined or null is stored as null.
 */
export interface Upload extends Pick<FileRef, "name" | "mime" | "kind"> {
  readonly bytes: Uint8Array;
  readonly userId?: string | null | undefined;
  readonly sessionId?: string | null | undefined;
  readonly projectId?: string | null | undefined;
}

const fileFields: Fields<FileRow> = {
  id: "value",
  userId: "value",
  sessionId: "value",
  messageId: "value",
  projectId: "value",
  blob: "value",
  name: "value",
  mime: "value",
  size: "value",
  tokens: "value",
  kind: "value",
  createdAt: "value",
};

export class FileRepo {
  readonly #files: RecordTable<FileRow>;
  readonly #database: Database;
  readonly #blobs: BlobStore;
  /**
   * One memory for estimates and later requests, so a text that the upload has read needn't be
   * read again soon after.
   */
  readonly #texts: BlobTexts;
  readonly #now: () => number;

  constructor(database: Database, blobs: BlobStore, now: () => number = Date.now) {
    this.#database = database;
    this.#files = new RecordTable(database, "files", fileFields);
    this.#blobs = blobs;
    this.#texts = new BlobTexts(blobs);
    this.#now = now;
  }

  async upload({ bytes, name, mime, kind, ...place }: Upload): Promise<FileRef> {
    // Exactly 32 MiB still passes. The check comes before the bytes are stored.
    if (bytes.byteLength > MAX_UPLOAD_BYTES) throw new Error("File is larger than 32 MB");
    const { sha256: blob, size } = await this.#blobs.put(bytes, mime);
    // Reads the blob back from the store by its hash, which also leaves the text remembered for
    // the first request.
    const tokens = await this.#tokensOf(blob, mime);
    return this.#insert({
      ...{ name, mime, kind, blob, size, tokens },
      userId: place.userId ?? null,
      sessionId: place.sessionId ?? null,
      projectId: place.projectId ?? null,
      messageId: null,
    });
  }

  /** For media that the assistant made and that are stored already. */
  async addGenerated(
    file: Pick<FileRow, "name" | "mime" | "blob" | "size" | "userId" | "sessionId" | "messageId">,
  ): Promise<void> {
    // Generated media get no estimate; null means unknown, whereas 0 would mean an empty text.
    this.#insert({ ...file, kind: "generated", projectId: null, tokens: null });
  }

  async get(id: string): Promise<FileRow | undefined> {
    return this.#files.get(id);
  }

  async forProject(projectId: string): Promise<FileRef[]> {
    // `rowid` settles the order of files that were added in the same millisecond.
    const files = this.#files.all("WHERE project_id = ? ORDER BY created_at, rowid", projectId);
    return files.map(toFileRef);
  }

  /** Gives the project a copy of its own, so that either can go without the other. */
  async attachToProject(id: string, projectId: string): Promise<FileRef> {
    const file = this.#files.get(id);
    if (!file) throw new Error("File not found");
    // The spread brings along the old id and time, which `#insert` replaces. Owner, message, blob
    // and tokens are carried over, so nothing is read again.
    return this.#insert({ ...file, projectId, sessionId: null, kind: "project" });
  }

  async removeFromProject(projectId: string, id: string): Promise<void> {
    // An id from elsewhere matches no row and is passed over without an error. Only the row goes;
    // the blob isn't touched here, since others may point to it.
    this.#database.run("DELETE FROM files WHERE id = ? AND project_id = ?", id, projectId);
  }

  text(file: Pick<FileRow, "blob" | "mime">, maxChars?: number): Promise<ExtractedText> {
    return this.#texts.text(file, maxChars);
  }

  #insert(file: Omit<FileRow, "id" | "createdAt">): FileRef {
    const name = cutText(file.name, LONGEST_NAME);
    // The new id and time must stand after the spread, or a copy would keep those of its source.
    const row = { ...file, name, id: newId(), createdAt: this.#now() };
    this.#files.insert(row);
    return toFileRef(row);
  }

  async #tokensOf(blob: string, mime: string): Promise<number | null> {
    if (!canExtractText(mime)) return null;
    try {
      // The text is cut at 400,000 characters, so the estimate doesn't go beyond 100,000.
      return estimateTokens((await this.#texts.text({ blob, mime })).text);
    } catch {
      // A broken PDF, say: people may keep it all the same.
      return null;
    }
  }
}

/**
 * Leaves out the owner, session, message and project. The fields are named one by one, so a field
 * added to the row stays here until it is listed.
 */
export function toFileRef(row: FileRow): FileRef {
  const { id, name, mime, size, blob, kind, tokens, createdAt } = row;
  return { id, name, mime, size, blob, kind, tokens, createdAt };
}
