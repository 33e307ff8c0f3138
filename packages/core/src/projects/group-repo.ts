/*
 * Stores session groups in SQLite, with the user's id in the condition of every read, update and
 * delete, so a group of somebody else looks the same as one that doesn't exist. Rows pass through
 * toGroup on the way out, which turns the stored number into a boolean. Update writes first and
 * then answers with what get reads back, while delete clears the remaining references in the same
 * transaction.
 */
import type { SessionGroup } from "@velmora/protocol/domain";
import type { Database } from "../store/database.ts";
import { newId } from "../store/new-id.ts";

type GroupRow = Omit<SessionGroup, "collapsed"> & { readonly collapsed: number };

const SELECT = "SELECT id, name, collapsed, created_at AS createdAt FROM session_groups";

/** Each person's own groups in the sidebar, under which they file sessions. */
export class GroupRepo {
  readonly #database: Database;
  readonly #now: () => number;

  constructor(database: Database, now: () => number = Date.now) {
    this.#database = database;
    this.#now = now;
  }

  async list(userId: string): Promise<SessionGroup[]> {
    // Groups created in the same millisecond are ordered by id, so the list keeps a stable order.
    const rows = this.#database.all<GroupRow>(
      `${SELECT} WHERE user_id = ? ORDER BY created_at, id`,
      userId,
    );
    return rows.map(toGroup);
  }

  async get(userId: string, id: string): Promise<SessionGroup | undefined> {
    const row = this.#database.get<GroupRow>(`${SELECT} WHERE user_id = ? AND id = ?`, userId, id);
    return row && toGroup(row);
  }

  async create(userId: string, name: string): Promise<SessionGroup> {
    const group = { id: newId(), name, collapsed: false, createdAt: this.#now() };
    // The insert leaves out collapsed, so the column's default has to agree with the false that is
    // returned here without reading the row again.
    this.#database.run(
      "INSERT INTO session_groups (id, user_id, name, created_at) VALUES (?, ?, ?, ?)",
      group.id,
      userId,
      name,
      group.createdAt,
    );
    return group;
  }

  async update(
    userId: string,
    id: string,
    { name, collapsed }: { readonly name?: string; readonly collapsed?: boolean },
  ): Promise<SessionGroup | undefined> {
    // Null stands for "not given", and coalesce then keeps the stored value: { collapsed: true }
    // binds null and 1, so the name stays. An empty name isn't null and would be written.
    this.#database.run(
      `UPDATE session_groups SET name = coalesce(?, name), collapsed = coalesce(?, collapsed)
        WHERE user_id = ? AND id = ?`,
      name ?? null,
      collapsed === undefined ? null : Number(collapsed),
      userId,
      id,
    );
    return this.get(userId, id);
  }

  /** Deletes the person's group; its sessions stay, in no group. False when there is none. */
  async delete(userId: string, id: string): Promise<boolean> {
    return this.#database.transaction(() => {
      const deleted = this.#database.run(
        "DELETE FROM session_groups WHERE user_id = ? AND id = ?",
        userId,
        id,
      );
      // Without a deleted row the group isn't this person's, so no reference to it is touched.
      if (deleted === 0) return false;
      // The person's own sessions lose the group with its row; their places in others' don't.
      for (const table of ["session_participants", "coop_memberships"]) {
        // A table's name can't be a bound parameter; it comes from the fixed list above, never
        // from a caller.
        this.#database.run(
          `UPDATE ${table} SET group_id = NULL WHERE user_id = ? AND group_id = ?`,
          userId,
          id,
        );
      }
      return true;
    });
  }
}

const toGroup = ({ id, name, collapsed, createdAt }: GroupRow): SessionGroup => ({
  id,
  name,
  collapsed: collapsed === 1,
  createdAt,
});
