import {
  FIXED_MEMORY_TITLES,
  isFixedMemorySection,
  MEMORY_DETAILS_MAX,
  MEMORY_SUMMARY_MAX,
  MEMORY_TITLE_MAX,
  type MemoryEntry,
  MemorySection,
  type MemorySource,
  oneLine,
} from "@velmora/protocol/memory";
import { cutText } from "../cut-text.ts";
import type { Database } from "../store/database.ts";
import { newId } from "../store/new-id.ts";
import { type Fields, RecordTable } from "../store/record-table.ts";
import { queryWords } from "./query-words.ts";

export type FixedSection = keyof typeof FIXED_MEMORY_TITLES;

/** The order in which entries are listed. */
export const SECTION_ORDER: readonly MemorySection[] = MemorySection.options;

export interface MemoryDraft {
  readonly section: MemorySection;
  readonly title: string;
  readonly summary: string;
  readonly details: string;
  readonly projectId?: string | null;
  readonly sensitive?: boolean;
  readonly source: MemorySource;
  readonly sourceSessionId?: string | null;
}

/** What is left out stays as it is. */
export type MemoryPatch = Partial<MemoryDraft> & Pick<MemoryDraft, "source">;

export interface MemorySearch {
  readonly limit: number;
  /** Whether private topics may be found. */
  readonly sensitive: boolean;
  /** The project that is searched from. */
  readonly projectId: string | null;
}

/** One of the person's projects, as far as memory is concerned. */
export interface MemoryProject {
  readonly id: string;
  readonly name: string;
}

interface EntryRow extends Omit<MemoryEntry, "sensitive"> {
  readonly sensitive: number;
  readonly userId?: string;
}

const entryFields: Fields<EntryRow> = {
  id: "value",
  userId: "write-only",
  section: "value",
  title: "value",
  summary: "value",
  details: "value",
  projectId: "value",
  sensitive: "value",
  source: "value",
  sourceSessionId: "value",
  createdAt: "value",
  updatedAt: "value",
};

/** The notes of a project are for its own conversations; everything else is for all of them. */
export const visibleIn = ({ projectId }: Pick<MemoryEntry, "projectId">, project: string | null) =>
  projectId === null || projectId === project;

/**
 * What is remembered about each person, and how far each conversation was read for it. Every method
 * reads and writes only the person's own entries.
 */
export class MemoryRepo {
  readonly #database: Database;
  readonly #entries: RecordTable<EntryRow>;
  readonly #now: () => number;
  readonly #newId: () => string;

  constructor(database: Database, now: () => number = Date.now, makeId: () => string = newId) {
    this.#database = database;
    this.#entries = new RecordTable(database, "memory_entries", entryFields);
    this.#now = now;
    this.#newId = makeId;
  }

  list(userId: string): MemoryEntry[] {
    return this.#entries
      .all("WHERE user_id = ?", userId)
      .map(toEntry)
      .sort((a, b) => sectionPlace(a) - sectionPlace(b) || titles.compare(a.title, b.title));
  }

  get(userId: string, id: string): MemoryEntry | undefined {
    return this.getMany(userId, [id])[0];
  }

  getMany(userId: string, ids: readonly string[]): MemoryEntry[] {
    return this.#entries
      .all(
        "WHERE user_id = ? AND id IN (SELECT value FROM json_each(?))",
        userId,
        JSON.stringify(ids),
      )
      .map(toEntry);
  }

  /** The person's entry of a section that has only one; undefined until it is written. */
  fixed(userId: string, section: FixedSection): MemoryEntry | undefined {
    return this.#entries.all("WHERE user_id = ? AND section = ?", userId, section).map(toEntry)[0];
  }

  /** The entries of that title, in any letter case. */
  titled(userId: string, title: string): MemoryEntry[] {
    const wanted = title.toLowerCase();
    // Without the details, which are long, all of them are read in a moment.
    const named = this.#database
      .all<Pick<MemoryEntry, "id" | "title">>(
        "SELECT id, title FROM memory_entries WHERE user_id = ?",
        userId,
      )
      .filter((entry) => entry.title.toLowerCase() === wanted);
    return this.getMany(
      userId,
      named.map(({ id }) => id),
    );
  }

  projects(userId: string): MemoryProject[] {
    return this.#database.all(
      "SELECT id, name FROM projects WHERE user_id = ? ORDER BY name, id",
      userId,
    );
  }

  /** The id, if it is one of the person's projects. */
  ownProject(userId: string, id: string | null): string | null {
    const own = this.#database.get<{ id: string }>(
      "SELECT id FROM projects WHERE id = ? AND user_id = ?",
      id,
      userId,
    );
    return own?.id ?? null;
  }

  /** Adds an entry. A fixed section that is written already is changed instead. */
  create(userId: string, draft: MemoryDraft): MemoryEntry {
    if (isFixedMemorySection(draft.section)) {
      const written = this.fixed(userId, draft.section);
      const updated = written && this.update(userId, written.id, draft);
      if (updated) return updated;
    }
    const now = this.#now();
    const entry: MemoryEntry = {
      id: this.#newId(),
      ...this.#placed(userId, draft.section, draft.projectId ?? null),
      ...cleaned(draft),
      sensitive: draft.sensitive ?? false,
      source: draft.source,
      sourceSessionId: draft.sourceSessionId ?? null,
      createdAt: now,
      updatedAt: now,
    };
    this.#entries.insert({ ...toRow(entry), userId });
    return entry;
  }

  update(userId: string, id: string, patch: MemoryPatch): MemoryEntry | undefined {
    const current = this.get(userId, id);
    if (!current) return undefined;
    const moves = patch.section && !isFixedMemorySection(current.section);
    const section =
      moves && patch.section && !isFixedMemorySection(patch.section)
        ? patch.section
        : current.section;
    const projectId = patch.projectId === undefined ? current.projectId : patch.projectId;
    const { title = current.title, summary = current.summary, details = current.details } = patch;
    const updated: MemoryEntry = {
      ...current,
      ...this.#placed(userId, section, projectId),
      ...cleaned({ section, title, summary, details }),
      sensitive: patch.sensitive ?? current.sensitive,
      source: patch.source,
      sourceSessionId:
        patch.sourceSessionId === undefined ? current.sourceSessionId : patch.sourceSessionId,
      updatedAt: this.#now(),
    };
    this.#entries.update(id, toRow(updated));
    return updated;
  }

  /** Removes an entry; one of a fixed section is emptied. False when the person has no such entry. */
  delete(userId: string, id: string): boolean {
    const entry = this.get(userId, id);
    if (!entry) return false;
    if (isFixedMemorySection(entry.section)) {
      const emptied = {
        summary: "",
        details: "",
        source: "settings",
        sourceSessionId: null,
      } as const;
      this.update(userId, id, emptied);
    } else {
      this.#database.run("DELETE FROM memory_entries WHERE id = ?", id);
    }
    return true;
  }

  /** The entries that match best, or without any word to look for the first ones. */
  search(userId: string, query: string, { limit, sensitive, projectId }: MemorySearch) {
    const candidates = this.list(userId).filter(
      (entry) =>
        (sensitive || !entry.sensitive) &&
        (entry.summary !== "" || entry.details !== "") &&
        visibleIn(entry, projectId),
    );
    const words = queryWords(query);
    if (words.length === 0) return candidates.slice(0, limit);
    return candidates
      .map((entry) => ({ entry, score: scoreOf(entry, words) }))
      .filter(({ score }) => score > 0)
      .sort((a, b) => b.score - a.score || b.entry.updatedAt - a.entry.updatedAt)
      .slice(0, limit)
      .map(({ entry }) => entry);
  }

  /** The last message of the conversation that was read for the person's memory. */
  progress(sessionId: string): string | null {
    const row = this.#database.get<{ through: string | null }>(
      "SELECT through_message_id AS through FROM memory_progress WHERE session_id = ?",
      sessionId,
    );
    return row?.through ?? null;
  }

  /** The conversation is to be read, also when the backend ends before. */
  expectReading(userId: string, sessionId: string): void {
    this.#database.run(
      `INSERT INTO memory_progress (session_id, user_id, processed_at) VALUES (?, ?, ?)
        ON CONFLICT (session_id) DO NOTHING`,
      sessionId,
      userId,
      this.#now(),
    );
  }

  /** The conversations of the last while with something in them that wasn't read. */
  unreadSessions(since: number): string[] {
    return this.#database
      .all<{ id: string }>(
        `SELECT sessions.id FROM memory_progress JOIN sessions ON sessions.id = session_id
          WHERE head_message_id IS NOT through_message_id AND updated_at > ?
          ORDER BY updated_at DESC LIMIT 20`,
        since,
      )
      .map(({ id }) => id);
  }

  setProgress(userId: string, sessionId: string, messageId: string): void {
    this.#database.run(
      `INSERT INTO memory_progress (session_id, user_id, through_message_id, processed_at)
        VALUES (?, ?, ?, ?) ON CONFLICT (session_id) DO UPDATE SET
          through_message_id = excluded.through_message_id, processed_at = excluded.processed_at`,
      sessionId,
      userId,
      messageId,
      this.#now(),
    );
  }

  /** Notes for a project that isn't the person's become an area of theirs. */
  #placed(userId: string, section: MemorySection, projectId: string | null) {
    if (section !== "project") return { section, projectId: null };
    const own = this.ownProject(userId, projectId);
    return { section: own === null ? ("area" as const) : section, projectId: own };
  }
}

const titles = new Intl.Collator(undefined, { sensitivity: "base", numeric: true });
const sectionPlace = ({ section }: MemoryEntry) => SECTION_ORDER.indexOf(section);

/** The notes of a deleted project are for all conversations. */
const toEntry = (row: EntryRow): MemoryEntry => ({
  ...row,
  section: row.section === "project" && row.projectId === null ? "area" : row.section,
  sensitive: row.sensitive === 1,
});

const toRow = (entry: MemoryEntry): EntryRow => ({ ...entry, sensitive: Number(entry.sensitive) });

type Texts = Pick<MemoryEntry, "section" | "title" | "summary" | "details">;

const cleaned = ({ section, title, summary, details }: Texts) => ({
  title: isFixedMemorySection(section)
    ? FIXED_MEMORY_TITLES[section]
    : cutText(oneLine(title), MEMORY_TITLE_MAX),
  summary: cutText(oneLine(summary), MEMORY_SUMMARY_MAX),
  details: cutText(details.trim(), MEMORY_DETAILS_MAX),
});

function scoreOf({ title, summary, details }: MemoryEntry, words: readonly string[]): number {
  const weights = [
    [title.toLowerCase(), 5],
    [summary.toLowerCase(), 3],
    [details.toLowerCase(), 1],
  ] as const;
  return words
    .flatMap((word) => weights.map(([text, weight]) => (text.includes(word) ? weight : 0)))
    .reduce<number>((sum, points) => sum + points, 0);
}
