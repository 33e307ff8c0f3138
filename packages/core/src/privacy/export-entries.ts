/*
 * Turns one person's rows and blobs into a sequence of ZIP entries, which `zipStream` pulls as the
 * archive is read. Uploads come first, then each conversation with its Markdown, artifacts and
 * attachments, and the JSON lists last. Along the way `#blob` checks the limits and remembers
 * where a blob went, and `#conversation` notes every reference in the manifest. The lists depend
 * on that order: the manifest is complete only after the last conversation. Work is cut into pages
 * and turns so that a long export doesn't hold up other requests.
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import type { MemoryEntry } from "@velmora/protocol/memory";
import type { Message } from "@velmora/protocol/messages";
import type { ArtifactType } from "@velmora/protocol/workspaces";
import { MessageTree } from "../sessions/message-tree.ts";
import { type SessionRow, sessionFields } from "../sessions/session-row.ts";
import { NOT_TEMPORARY_SQL } from "../sessions/temporary.ts";
import type { BlobStore } from "../store/blob-store.ts";
import type { Database } from "../store/database.ts";
import { RecordTable } from "../store/record-table.ts";
import { type BlobUse, blobUses } from "./blob-uses.ts";
import {
  artifactFileName,
  attachmentName,
  isWorthCompressing,
  stemOf,
  storedFileName,
} from "./export-names.ts";
import { markdown } from "./markdown.ts";
import { type ZipEntry, zipStream } from "./zip-stream.ts";

/** What keeps the stored files of one archive within reason; texts are written in any case. */
export interface ExportLimits {
  readonly entries: number;
  readonly bytes: number;
}

/**
 * The bytes are those of stored files before compression, about 3.76 billion; texts add nothing to
 * them. Texts do count as entries, and as they are never refused, the total can pass 60,000.
 */
const usualLimits: ExportLimits = { entries: 60_000, bytes: 3.5 * 1024 ** 3 };

const ROWS_AT_ONCE = 200;

/** Everything that the person owns, as a ZIP archive that is made while it is read. */
export function exportStream(
  database: Database,
  blobs: BlobStore,
  userId: string,
  limits: ExportLimits = usualLimits,
): AsyncIterable<Uint8Array> {
  return zipStream(exportEntries(database, blobs, userId, limits));
}

function exportEntries(
  database: Database,
  blobs: BlobStore,
  userId: string,
  limits: ExportLimits = usualLimits,
): AsyncIterable<ZipEntry> {
  return new Export(database, blobs, userId, limits).entries();
}

/**
 * Plain strings, so that callers of `#blob` can tell a refusal from an entry by `typeof`, and the
 * manifest can show it as it is.
 */
type Refusal = "no longer stored" | "the archive is full";

/** What the archive tells about a file that a message refers to. */
interface ManifestRecord {
  readonly conversation: string;
  readonly title: string;
  readonly message: string;
  readonly kind: BlobUse["kind"];
  readonly sha256: string;
  readonly mime: string;
  readonly name: string | undefined;
  readonly file: string | null;
  readonly omitted?: Refusal;
}

/**
 * Good for one archive: the counts, paths and manifest carry over from entry to entry and are
 * never reset.
 */
class Export {
  readonly #database: Database;
  readonly #blobs: BlobStore;
  readonly #userId: string;
  readonly #limits: ExportLimits;
  readonly #sessions: RecordTable<SessionRow>;
  readonly #messages: MessageTree;
  #entries = 0;
  #bytes = 0;
  /** Where each blob is in the archive. */
  readonly #paths = new Map<string, string>();
  readonly #manifest: ManifestRecord[] = [];

  constructor(database: Database, blobs: BlobStore, userId: string, limits: ExportLimits) {
    this.#database = database;
    this.#blobs = blobs;
    this.#userId = userId;
    this.#limits = limits;
    this.#sessions = new RecordTable(database, "sessions", sessionFields);
    this.#messages = new MessageTree(database);
  }

  /**
   * Uploads go first so that a message that uses one is listed with its path under `files/` and
   * makes no second copy. `#manifest` is turned into JSON only when its turn comes, after the
   * conversations have filled it.
   */
  async *entries(): AsyncGenerator<ZipEntry> {
    yield* this.#files();
    for (const session of this.#conversations()) yield* this.#conversation(session);
    yield this.#text("conversations.json", this.#conversationsJson());
    yield this.#text("projects.json", json(this.#projects()));
    yield this.#text("memory.json", json(this.#memory()));
    yield this.#text("attachments.json", json(this.#manifest));
  }

  *#files(): Generator<ZipEntry> {
    const files = this.#rows<{ id: string; name: string; blob: string }>(
      "SELECT rowid, id, name, blob FROM files WHERE user_id = ?",
    );
    for (const { id, name, blob } of files) {
      // A refusal leaves no path behind, so a message with the same blob makes `#conversation` try
      // again and list the outcome.
      const entry = this.#blob(storedFileName(id, name), blob);
      if (typeof entry !== "string") yield entry;
    }
  }

  *#conversations(): Generator<SessionRow> {
    const ids = this.#rows<{ id: string }>(
      `SELECT rowid, id FROM sessions
        WHERE user_id = ? AND parent_session_id IS NULL AND ${NOT_TEMPORARY_SQL}`,
    );
    for (const { id } of ids) {
      // The ids come in pages and are worked through slowly, so a conversation may have been
      // deleted since; it is then skipped.
      const session = this.#sessions.get(id);
      if (session) yield session;
    }
  }

  async *#conversation(session: SessionRow): AsyncGenerator<ZipEntry> {
    const { id, title, headMessageId } = session;
    // Everything would otherwise be read at a stroke, while everybody else waits.
    await nextTurn();
    const stem = stemOf(title || "Untitled", id);
    const branch = this.#messages.path(headMessageId, false);
    yield this.#text(`conversations/${stem}.md`, Buffer.from(markdown(title, branch)));
    yield* this.#artifacts(id);

    await nextTurn();
    // Names need to be unique only within a conversation, as each has its own folder.
    const names = new Set<string>();
    for (const [index, message] of this.#messages.ofSession(id).entries()) {
      for (const use of blobUses(message, index + 1)) {
        // Covers uploads and earlier conversations as well as this one: a blob that is used three
        // times is stored once and listed three times.
        const known = this.#paths.get(use.sha);
        if (known) {
          this.#list(session, use, known);
          continue;
        }
        const name = freeName(attachmentName(use), names);
        const entry = this.#blob(`attachments/${stem}/${name}`, use.sha);
        if (typeof entry === "string") {
          this.#list(session, use, null, entry);
          continue;
        }
        // Taken only now, so that a refused file doesn't push a later one of the same name to
        // "(2)".
        names.add(name);
        this.#list(session, use, entry.name);
        yield entry;
      }
    }
  }

  *#artifacts(sessionId: string): Generator<ZipEntry> {
    // Lists the versions without their content, which is then fetched one at a time as the entries
    // are asked for.
    const versions = this.#database.all<{
      id: string;
      title: string;
      type: ArtifactType;
      version: number;
    }>(
      `SELECT id, title, type, version FROM artifacts JOIN artifact_versions ON artifact_id = id
        WHERE session_id = ? ORDER BY artifacts.created_at, id, version`,
      sessionId,
    );
    for (const artifact of versions) {
      const stored = this.#database.get<{ content: string }>(
        "SELECT content FROM artifact_versions WHERE artifact_id = ? AND version = ?",
        artifact.id,
        artifact.version,
      );
      yield this.#text(artifactFileName(artifact), Buffer.from(stored?.content ?? ""));
    }
  }

  /** Reads the conversations once more, so that never more than one is in memory. */
  async *#conversationsJson(): AsyncGenerator<Uint8Array> {
    // Opens the array before the first conversation and becomes a comma after it. If it still
    // starts with "[" at the end, there was no conversation, and the whole list is "[]".
    let separator = "[\n  ";
    for (const session of this.#conversations()) {
      await nextTurn();
      const { id, title, mode, projectId, model, createdAt, updatedAt } = session;
      const facts = { id, title, mode, projectId, model, createdAt, updatedAt };
      yield Buffer.from(separator);
      for (const text of conversationJson(facts, this.#messages.ofSession(id))) {
        yield Buffer.from(text);
      }
      separator = ",\n  ";
    }
    yield Buffer.from(separator.startsWith("[") ? "[]" : "\n]");
  }

  #projects(): unknown[] {
    return this.#database.all(
      `SELECT id, name, description, instructions, created_at AS createdAt
        FROM projects WHERE user_id = ?`,
      this.#userId,
    );
  }

  #memory(): MemoryEntry[] {
    const rows = this.#database.all<Omit<MemoryEntry, "sensitive"> & { sensitive: number }>(
      `SELECT id, section, title, summary, details, project_id AS projectId, sensitive, source,
        source_session_id AS sourceSessionId, created_at AS createdAt, updated_at AS updatedAt
        FROM memory_entries WHERE user_id = ?`,
      this.#userId,
    );
    return rows.map((row) => ({ ...row, sensitive: row.sensitive !== 0 }));
  }

  #text(name: string, data: ZipEntry["data"]): ZipEntry {
    // Counted but not checked against the limits, so texts and lists are always written, though
    // they leave fewer entries for stored files.
    this.#entries++;
    return { name, data, compress: true };
  }

  /** The entry of a stored file, or why there is none. */
  #blob(name: string, sha: string): ZipEntry | Refusal {
    const facts = this.#blobs.info(sha);
    if (!facts) return "no longer stored";
    // Reaching the byte limit exactly is allowed. With 10 bytes, a file of 11 is refused and a
    // later one of 5 still goes in, as a refusal changes neither count.
    const fits =
      this.#entries < this.#limits.entries && this.#bytes + facts.size <= this.#limits.bytes;
    if (!fits) return "the archive is full";
    this.#entries++;
    this.#bytes += facts.size;
    // Two uploads may share a blob: both are written, and the manifest points to the first.
    if (!this.#paths.has(sha)) this.#paths.set(sha, name);
    return { name, data: this.#stream(sha), compress: isWorthCompressing(facts.mime) };
  }

  /** Opened when its turn comes: before that, nobody would hear of a failure. */
  async *#stream(sha: string): AsyncGenerator<Uint8Array> {
    yield* this.#blobs.stream(sha);
  }

  #list(session: SessionRow, use: BlobUse, file: string | null, omitted?: Refusal): void {
    this.#manifest.push({
      conversation: session.id,
      title: session.title,
      message: use.messageId,
      kind: use.kind,
      sha256: use.sha,
      mime: use.mime,
      name: use.name,
      file,
      ...(omitted ? { omitted } : {}),
    });
  }

  /** The person's rows a page at a time, as the archive is read over minutes. */
  *#rows<Row>(select: string): Generator<Row> {
    // `select` must end in a WHERE clause with one placeholder for the person, and must return
    // `rowid`. Going on from the last `rowid` instead of an offset means that rows deleted between
    // pages make none be skipped. With 450 rows the pages hold 200, 200 and 50, and the short one
    // ends the loop; with exactly 400 an empty third page does.
    let last = 0;
    while (true) {
      const page = this.#database.all<Row & { rowid: number }>(
        `${select} AND rowid > ? ORDER BY rowid LIMIT ${ROWS_AT_ONCE}`,
        this.#userId,
        last,
      );
      yield* page;
      if (page.length < ROWS_AT_ONCE) return;
      last = page.at(-1)?.rowid ?? last;
    }
  }
}

/** An entry of the list of conversations, a message at a time: some are too long for one text. */
function* conversationJson(facts: object, messages: readonly Message[]): Generator<string> {
  // Cuts off the last line of the facts, their closing brace, so that `messages` can follow as one
  // more property. The spaces are chosen so that the joined text equals `JSON.stringify` of the
  // whole list with an indent of 2.
  const head = indented(facts, 2);
  yield `${head.slice(0, head.lastIndexOf("\n"))},\n    "messages": [`;
  for (const [index, message] of messages.entries()) {
    yield `${index === 0 ? "" : ","}\n      ${indented(message, 6)}`;
  }
  yield `${messages.length === 0 ? "" : "\n    "}]\n  }`;
}

/**
 * The first line stays as it is, since the caller has already placed it. Line breaks inside
 * strings are escaped in JSON, so only those of the layout are touched.
 */
const indented = (value: object, spaces: number) =>
  JSON.stringify(value, null, 2).replaceAll("\n", `\n${" ".repeat(spaces)}`);

const json = (value: unknown) => Buffer.from(JSON.stringify(value, null, 2));

/** Two documents of one message may have the same name, and one would hide the other. */
function freeName(name: string, taken: ReadonlySet<string>): string {
  // The number goes before the last ending, or at the end if there is none: `001-report.txt`
  // becomes `001-report (2).txt`. Each try starts from the original name, so the next is "(3)" and
  // not "(2) (3)".
  let free = name;
  for (let count = 2; taken.has(free); count++)
    free = name.replace(/(?=\.[^.]*$|$)/, ` (${count})`);
  return free;
}
