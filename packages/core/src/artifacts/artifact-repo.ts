/*
 * Stores artifacts and their numbered versions in two tables, and keeps in memory what the
 * artifacts' pages last reported. Writes to the tables go through a transaction that adds a
 * version, touches the artifact's row and reads the summary back. Summaries take their version
 * count from the versions table, so nothing has to keep a counter in step. The reported states
 * follow a path of their own: a page sets one, the unseen ones are listed for a session, and
 * marking one as seen takes it off that list until it changes. They are gone when the process
 * ends.
 */
import type {
  ArtifactListItem,
  ArtifactSummary,
  ArtifactType,
  ArtifactVersion,
} from "@velmora/protocol/workspaces";
import { NOT_TEMPORARY_SQL } from "../sessions/temporary.ts";
import type { Database, SqlValue } from "../store/database.ts";
import { newId } from "../store/new-id.ts";
import { type Fields, RecordTable } from "../store/record-table.ts";

export interface ArtifactRow extends Omit<ArtifactSummary, "version" | "versions"> {
  readonly createdAt: number;
}

/**
 * The first group goes into the artifact's own row, the second into its version 1.
 */
export type NewArtifact = Pick<
  ArtifactRow,
  "sessionId" | "identifier" | "type" | "title" | "language"
> &
  Pick<ArtifactVersion, "content" | "messageId">;

export type ArtifactPatch = Partial<Pick<ArtifactRow, "title" | "type" | "language">>;

export interface ArtifactPage {
  readonly items: ArtifactListItem[];
  readonly nextCursor: string | null;
}

/** What an artifact's page last reported about itself. */
export interface ArtifactState {
  readonly artifactId: string;
  readonly sessionId: string;
  /** The version whose page reported it. */
  readonly version: number;
  /** JSON text as the page sent it. */
  readonly state: string;
  readonly at: number;
  /** The state that the model was last shown. */
  readonly seen: string | null;
}

const artifactFields: Fields<ArtifactRow> = {
  id: "value",
  sessionId: "value",
  identifier: "value",
  type: "value",
  title: "value",
  language: "value",
  createdAt: "value",
  updatedAt: "value",
};

/** Versions are numbered without gaps, so the highest number also tells how many there are. */
const summaryColumns = `artifacts.id, artifacts.session_id AS sessionId, artifacts.identifier,
  artifacts.type, artifacts.title, artifacts.language, artifacts.updated_at AS updatedAt,
  coalesce(
    (SELECT max(version) FROM artifact_versions WHERE artifact_id = artifacts.id), 1
  ) AS versions`;

/**
 * The aliases match the fields of `ArtifactVersion`, so a row is used as one without mapping.
 */
const versionColumns =
  "artifact_id AS artifactId, version, content, message_id AS messageId, created_at AS createdAt";

/** The artifacts of conversations with all their versions, and what their pages report. */
export class ArtifactRepo {
  readonly #database: Database;
  readonly #artifacts: RecordTable<ArtifactRow>;
  readonly #now: () => number;
  /** By artifact. Only in memory: pages report on every change, and again when they are opened. */
  readonly #states = new Map<string, ArtifactState>();

  constructor(database: Database, now: () => number = Date.now) {
    this.#database = database;
    this.#artifacts = new RecordTable(database, "artifacts", artifactFields);
    this.#now = now;
  }

  /**
   * Row and version 1 are written in one transaction, because `#latest` throws for an artifact
   * that has no version.
   */
  async create({ content, messageId, ...artifact }: NewArtifact): Promise<ArtifactSummary> {
    const id = newId();
    const now = this.#now();
    return this.#database.transaction(() => {
      this.#artifacts.insert({ ...artifact, id, createdAt: now, updatedAt: now });
      this.#insertVersion({ artifactId: id, version: 1, content, messageId, createdAt: now });
      return this.#summary(id);
    });
  }

  /**
   * Adds the next version and applies `patch` to the artifact itself, so a new title shows with
   * older versions too. An unknown id throws before anything is written.
   */
  async addVersion(
    { id }: Pick<ArtifactRow, "id">,
    content: string,
    messageId: string | null,
    patch: ArtifactPatch = {},
  ): Promise<ArtifactSummary> {
    const now = this.#now();
    return this.#database.transaction(() => {
      // Read inside the transaction, so that the number still is the next one when it is inserted:
      // after versions 1 and 2 this gives 3.
      const version = this.#latest(id).version + 1;
      this.#insertVersion({ artifactId: id, version, content, messageId, createdAt: now });
      // The new time also moves the artifact to the front of `listForUser`.
      this.#artifacts.update(id, { ...patch, updatedAt: now });
      return this.#summary(id);
    });
  }

  async latest(id: string): Promise<ArtifactVersion> {
    return this.#latest(id);
  }

  async findByIdentifier(sessionId: string, identifier: string): Promise<ArtifactRow | undefined> {
    return this.#artifacts.all("WHERE session_id = ? AND identifier = ?", sessionId, identifier)[0];
  }

  /**
   * In order of creation, with `rowid` for those of one moment; an update doesn't move an artifact
   * here.
   */
  async list(sessionId: string): Promise<ArtifactSummary[]> {
    return this.#summaries("WHERE session_id = ? ORDER BY created_at, rowid", sessionId);
  }

  /**
   * The person's artifacts, the latest updated first. A cursor is a place in that order, so that one
   * which is updated while they page doesn't shift the rest.
   */
  async listForUser(
    userId: string,
    page: {
      readonly limit: number;
      readonly cursor?: string | null | undefined;
      readonly type?: ArtifactType | undefined;
    },
  ): Promise<ArtifactPage> {
    // Conditions and values grow in step, as the placeholders are filled by position; the limit
    // comes last.
    const conditions = ["sessions.user_id = ?", NOT_TEMPORARY_SQL];
    const values: SqlValue[] = [userId];
    if (page.type) {
      conditions.push("artifacts.type = ?");
      values.push(page.type);
    }
    if (page.cursor) {
      // A cursor is the time and the id, as in "1:abc". The first colon ends the time, so a colon
      // in the id would do no harm.
      const colon = page.cursor.indexOf(":");
      // Compares the time first and the id only within one moment, just as ORDER BY does. After
      // (1, "b") come (1, "a") and everything older than 1, but not (2, "a").
      conditions.push("(artifacts.updated_at, artifacts.id) < (?, ?)");
      values.push(Number(page.cursor.slice(0, colon)), page.cursor.slice(colon + 1));
    }
    // Asks for one row more than the page holds, which tells whether another page follows without
    // a count.
    const rows = this.#database.all<Omit<ArtifactListItem, "version">>(
      `SELECT ${summaryColumns}, sessions.title AS sessionTitle, sessions.mode AS sessionMode
        FROM artifacts JOIN sessions ON sessions.id = artifacts.session_id
        WHERE ${conditions.join(" AND ")}
        ORDER BY artifacts.updated_at DESC, artifacts.id DESC LIMIT ?`,
      ...values,
      page.limit + 1,
    );
    const items = rows.slice(0, page.limit).map((row) => ({ ...row, version: row.versions }));
    const last = items.at(-1);
    // The cursor names the last item shown, not the extra row. As the comparison is strict, that
    // row opens the next page: three rows for a limit of 2 give a cursor after the second, two
    // rows give null.
    return {
      items,
      nextCursor: last && rows.length > page.limit ? `${last.updatedAt}:${last.id}` : null,
    };
  }

  /** One version, or the latest; undefined when there is no such artifact or version. */
  async get(
    id: string,
    version?: number,
  ): Promise<{ summary: ArtifactSummary; content: ArtifactVersion } | undefined> {
    const [summary] = this.#summaries("WHERE id = ?", id);
    if (!summary) return undefined;
    const content = version === undefined ? this.#latest(id) : this.#findVersion(id, version);
    // A version that isn't found passes through as undefined. Otherwise the summary names the
    // version asked for, while `versions` and the title stay those of the artifact today.
    return content && { summary: { ...summary, version: content.version }, content };
  }

  /**
   * Keeps what a page reports. With `initial` these are its defaults, which it tells on every opening:
   * they don't replace what the person did in the same version.
   */
  setState(
    artifactId: string,
    sessionId: string,
    version: number,
    state: string,
    initial = false,
  ): void {
    const earlier = this.#states.get(artifactId);
    if (earlier) {
      // A page of an older version may still be open or be opened again; it must not replace what
      // a newer one reported.
      if (earlier.version > version) return;
      // A repeated state is dropped too, so `at` keeps the time of the last real change.
      if (earlier.version === version && (initial || earlier.state === state)) return;
    }
    // Carried over, so that a state which changes and then returns to what the model was shown
    // doesn't count as new.
    const seen = earlier?.seen ?? null;
    this.#states.set(artifactId, { artifactId, sessionId, version, state, at: this.#now(), seen });
  }

  state(artifactId: string): ArtifactState | undefined {
    return this.#states.get(artifactId);
  }

  /** The states that the model doesn't know yet, the oldest change first. */
  unseenStates(sessionId: string): ArtifactState[] {
    // A state never shown has `seen` null and so differs from any text. The filter makes a new
    // array, so sorting leaves the map alone.
    return [...this.#states.values()]
      .filter((entry) => entry.sessionId === sessionId && entry.seen !== entry.state)
      .sort((a, b) => a.at - b.at);
  }

  /**
   * Marks the state held at the moment of the call and keeps its `at`. An unknown artifact is
   * ignored.
   */
  markStateSeen(artifactId: string): void {
    const entry = this.#states.get(artifactId);
    if (entry) this.#states.set(artifactId, { ...entry, seen: entry.state });
  }

  forgetStates(sessionId: string): void {
    // A Map allows the entry being visited to be deleted during the loop.
    for (const entry of this.#states.values()) {
      if (entry.sessionId === sessionId) this.#states.delete(entry.artifactId);
    }
  }

  /**
   * Opens no transaction of its own: `create` and `addVersion` call it within theirs.
   */
  #insertVersion(version: ArtifactVersion): void {
    this.#database.run(
      `INSERT INTO artifact_versions (artifact_id, version, content, message_id, created_at)
        VALUES (?, ?, ?, ?, ?)`,
      version.artifactId,
      version.version,
      version.content,
      version.messageId,
      version.createdAt,
    );
  }

  #findVersion(id: string, version: number): ArtifactVersion | undefined {
    return this.#database.get<ArtifactVersion>(
      `SELECT ${versionColumns} FROM artifact_versions WHERE artifact_id = ? AND version = ?`,
      id,
      version,
    );
  }

  /**
   * Throws where `#findVersion` answers undefined: every artifact gets a version when it is
   * created, so none means a wrong id.
   */
  #latest(id: string): ArtifactVersion {
    const latest = this.#database.get<ArtifactVersion>(
      `SELECT ${versionColumns} FROM artifact_versions
        WHERE artifact_id = ? ORDER BY version DESC LIMIT 1`,
      id,
    );
    if (!latest) throw new Error("Artifact has no versions");
    return latest;
  }

  #summary(id: string): ArtifactSummary {
    const [summary] = this.#summaries("WHERE id = ?", id);
    if (!summary) throw new Error("Artifact not found");
    return summary;
  }

  /**
   * `rest` becomes part of the SQL as it stands, so anything from a caller belongs in `values`.
   * Both version fields get the highest number; `get` replaces `version` when an older one was
   * asked for.
   */
  #summaries(rest: string, ...values: readonly SqlValue[]): ArtifactSummary[] {
    return this.#database
      .all<Omit<ArtifactSummary, "version">>(
        `SELECT ${summaryColumns} FROM artifacts ${rest}`,
        ...values,
      )
      .map((row) => ({ ...row, version: row.versions }));
  }
}
