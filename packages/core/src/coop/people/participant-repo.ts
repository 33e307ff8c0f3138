import type { ModelsChoice, Participant, ParticipantRole } from "@velmora/protocol/coop";
import type { Database, SqlValue } from "../../store/database.ts";

export type GuestRole = Exclude<ParticipantRole, "host">;

/** How a guest keeps the session in their own sidebar. */
export interface OwnView {
  /** Null: the session's own. */
  readonly title: string | null;
  readonly pinnedAt: number | null;
  readonly groupId: string | null;
  readonly archivedAt: number | null;
  readonly finishedUnseenAt: number | null;
}

/** A guest of a shared session. The host has no row: it is whoever owns the session. */
export interface ParticipantRow extends OwnView {
  readonly sessionId: string;
  readonly id: string;
  readonly kind: Participant["kind"];
  readonly userId: string | null;
  readonly peerKey: string | null;
  readonly name: string;
  readonly avatar: string | null;
  readonly role: GuestRole;
  readonly models: ModelsChoice;
  readonly model: string | null;
  readonly trusted: boolean;
  readonly joinedAt: number;
  /** Set once they have gone; the row stays, so that what they wrote keeps their name. */
  readonly leftAt: number | null;
}

export type NewParticipant = Pick<
  ParticipantRow,
  "sessionId" | "id" | "kind" | "name" | "role" | "models"
> &
  Partial<Pick<ParticipantRow, "userId" | "peerKey" | "avatar" | "model">>;

export type ParticipantChange = Partial<
  OwnView & Pick<ParticipantRow, "name" | "avatar" | "role" | "models" | "model" | "trusted">
>;

const COLUMNS: Readonly<Record<keyof ParticipantRow, string>> = {
  sessionId: "session_id",
  id: "id",
  kind: "kind",
  userId: "user_id",
  peerKey: "peer_key",
  name: "name",
  avatar: "avatar",
  role: "role",
  models: "models",
  model: "model",
  trusted: "trusted",
  title: "title",
  pinnedAt: "pinned_at",
  groupId: "group_id",
  archivedAt: "archived_at",
  finishedUnseenAt: "finished_unseen_at",
  joinedAt: "joined_at",
  leftAt: "left_at",
};

const SELECT = `SELECT ${Object.entries(COLUMNS)
  .map(([field, column]) => `${column} AS ${field}`)
  .join(", ")} FROM session_participants`;

type Stored = Omit<ParticipantRow, "trusted"> & { readonly trusted: number };

/** Who takes part in shared sessions besides their hosts. */
export class ParticipantRepo {
  readonly #database: Database;
  readonly #now: () => number;

  constructor(database: Database, now: () => number = Date.now) {
    this.#database = database;
    this.#now = now;
  }

  /** Those who are in, in the order in which they came. */
  list(sessionId: string): ParticipantRow[] {
    return this.#rows(
      "WHERE session_id = ? AND left_at IS NULL ORDER BY joined_at, rowid",
      sessionId,
    );
  }

  /** Also of somebody who has left. */
  get(sessionId: string, id: string): ParticipantRow | null {
    return this.#rows("WHERE session_id = ? AND id = ?", sessionId, id)[0] ?? null;
  }

  /** The account's places in the sessions of others. */
  ofUser(userId: string): ParticipantRow[] {
    return this.#rows("WHERE user_id = ? AND left_at IS NULL ORDER BY joined_at", userId);
  }

  /** Whoever comes back finds the session in their sidebar as they left it, but is trusted no more. */
  add(added: NewParticipant): ParticipantRow {
    const row = {
      ...{ userId: null, peerKey: null, avatar: null, model: null },
      ...added,
      ...{ trusted: 0, joinedAt: this.#now(), leftAt: null },
    } satisfies Partial<Stored>;
    const columns = fieldsOf(row).map((field) => COLUMNS[field]);
    this.#database.run(
      `INSERT INTO session_participants (${columns.join(", ")})
        VALUES (${columns.map(() => "?").join(", ")})
        ON CONFLICT (session_id, id) DO UPDATE
          SET ${columns.map((column) => `${column} = excluded.${column}`).join(", ")}`,
      ...fieldsOf(row).map((field) => row[field]),
    );
    return this.#existing(added.sessionId, added.id);
  }

  update(sessionId: string, id: string, change: ParticipantChange): void {
    const written = fieldsOf(change).filter((field) => change[field] !== undefined);
    if (written.length === 0) return;
    const values = written.map((field): SqlValue => {
      const value = change[field] ?? null;
      return typeof value === "boolean" ? Number(value) : value;
    });
    this.#database.run(
      `UPDATE session_participants SET ${written.map((field) => `${COLUMNS[field]} = ?`).join(", ")}
        WHERE session_id = ? AND id = ?`,
      ...values,
      sessionId,
      id,
    );
  }

  remove(sessionId: string, id: string): void {
    this.#leave("AND id = ?", sessionId, id);
  }

  removeAll(sessionId: string): void {
    this.#leave("", sessionId);
  }

  #leave(which: string, ...values: readonly string[]): void {
    this.#database.run(
      `UPDATE session_participants SET left_at = ?, trusted = 0
        WHERE left_at IS NULL AND session_id = ? ${which}`,
      this.#now(),
      ...values,
    );
  }

  #existing(sessionId: string, id: string): ParticipantRow {
    const row = this.get(sessionId, id);
    if (!row) throw new Error(`Participant ${id} not found`);
    return row;
  }

  #rows(rest: string, ...values: readonly SqlValue[]): ParticipantRow[] {
    const rows = this.#database.all<Stored>(`${SELECT} ${rest}`, ...values);
    return rows.map((row) => ({ ...row, trusted: row.trusted === 1 }));
  }
}

/** The keys of a record that holds no others than its type names. */
const fieldsOf = <Row extends object>(row: Row) => Object.keys(row) as (keyof Row)[];
