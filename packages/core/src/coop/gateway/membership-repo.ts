import type { Mode } from "@velmora/protocol/settings";
import type { Database } from "../../store/database.ts";
import { type Fields, RecordTable } from "../../store/record-table.ts";

/** A session on another computer that a person joined, and how they keep it in their sidebar. */
export interface Membership extends OwnView {
  /** The mirror's; empty until the host has welcomed the person. */
  readonly id: string;
  readonly userId: string;
  readonly relayUrl: string;
  readonly roomId: string;
  /** Where the secret store keeps what opens the room. */
  readonly pskSecret: string;
  /** No other host is accepted later. */
  readonly hostKey: string | null;
  readonly hostName: string;
  readonly hostSessionId: string | null;
  /** The host's. */
  readonly title: string;
  readonly mode: Mode;
  readonly copySessionId: string | null;
  readonly joinedAt: number;
  readonly endedAt: number | null;
}

export interface OwnView {
  /** In place of the host's title. */
  readonly localTitle: string | null;
  readonly pinnedAt: number | null;
  readonly groupId: string | null;
  readonly archivedAt: number | null;
  readonly finishedUnseenAt: number | null;
}

const fields: Fields<Membership> = {
  id: "value",
  userId: "value",
  relayUrl: "value",
  roomId: "value",
  pskSecret: "value",
  hostKey: "value",
  hostName: "value",
  hostSessionId: "value",
  title: "value",
  mode: "value",
  copySessionId: "value",
  joinedAt: "value",
  endedAt: "value",
  localTitle: "value",
  pinnedAt: "value",
  groupId: "value",
  archivedAt: "value",
  finishedUnseenAt: "value",
};

export class MembershipRepo {
  readonly #database: Database;
  readonly #rows: RecordTable<Membership>;

  constructor(database: Database) {
    this.#database = database;
    this.#rows = new RecordTable(database, "coop_memberships", fields);
  }

  /** Those that weren't replaced by a copy. */
  withoutCopy(): Membership[] {
    return this.#rows.all("WHERE copy_session_id IS NULL");
  }

  /** What the person's sidebar shows. */
  listedFor(userId: string): Membership[] {
    return this.#rows.all(
      "WHERE user_id = ? AND (ended_at IS NULL OR copy_session_id IS NULL)",
      userId,
    );
  }

  /** Who joins again finds the session as they kept it. */
  joined(membership: Membership): Membership {
    return this.#database.transaction(() => {
      const { id, localTitle, pinnedAt, groupId, archivedAt, finishedUnseenAt, ...facts } =
        membership;
      if (this.#rows.get(id)) this.#rows.update(id, facts);
      else this.#rows.insert(membership);
      return this.#rows.get(id) ?? membership;
    });
  }

  update(id: string, change: Partial<Membership>): void {
    this.#rows.update(id, change);
  }

  delete(userId: string, id: string): void {
    this.#database.run("DELETE FROM coop_memberships WHERE id = ? AND user_id = ?", id, userId);
  }
}
