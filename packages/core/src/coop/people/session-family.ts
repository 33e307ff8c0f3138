import type { Mode } from "@velmora/protocol/settings";
import type { Database } from "../../store/database.ts";

/** What sharing a session depends on. */
export interface SessionFacts {
  readonly id: string;
  readonly userId: string | null;
  readonly parentSessionId: string | null;
  readonly title: string;
  readonly mode: Mode;
  readonly model: string | null;
  readonly createdAt: number;
  readonly isSideChat: boolean;
}

/** Sub-agents start others, but never a chain this long. */
const MAX_STEPS = 20;

/** Finds the conversation that a sub-agent, a track or a side chat belongs to. */
export class SessionFamily {
  readonly #database: Database;

  constructor(database: Database) {
    this.#database = database;
  }

  facts(id: string): SessionFacts | null {
    const row = this.#database.get<Omit<SessionFacts, "isSideChat"> & { isSideChat: number }>(
      `SELECT id, user_id AS userId, parent_session_id AS parentSessionId, title, mode, model,
          created_at AS createdAt, json_type(overrides, '$.sideChat') IS 'true' AS isSideChat
        FROM sessions WHERE id = ?`,
      id,
    );
    return row ? { ...row, isSideChat: row.isSideChat === 1 } : null;
  }

  rootOf(id: string): string {
    return this.#upwards(id).at(-1)?.id ?? id;
  }

  /** Whether the session is the host's alone: a side chat, or something that one started. */
  isPrivate(id: string): boolean {
    return this.#upwards(id).some(({ isSideChat }) => isSideChat);
  }

  /** Whether a guest of `rootId` may follow the session: a sub-agent or a track below it. */
  isOpenChild(rootId: string, id: string): boolean {
    const family = this.#upwards(id);
    const depth = family.findIndex((session) => session.id === rootId);
    return depth > 0 && !family.slice(0, depth).some(({ isSideChat }) => isSideChat);
  }

  /** The session, then its parent, up to the top. */
  #upwards(id: string): SessionFacts[] {
    const family: SessionFacts[] = [];
    for (let next: string | null = id; next !== null && family.length <= MAX_STEPS; ) {
      const session = this.facts(next);
      if (!session) break;
      family.push(session);
      next = session.parentSessionId;
    }
    return family;
  }
}
