import type { SessionSummary } from "@velmora/protocol/domain";
import type { Mode } from "@velmora/protocol/settings";
import type { Database, SqlValue } from "../store/database.ts";
import type { RecordTable } from "../store/record-table.ts";
import { type SessionRow, toSummary } from "./session-row.ts";
import { NOT_TEMPORARY_SQL } from "./temporary.ts";

export interface SessionFilter {
  readonly userId?: string | undefined;
  readonly mode?: Mode | undefined;
  readonly projectId?: string | undefined;
  /** Only these, as a search found them. */
  readonly ids?: readonly string[] | undefined;
  /** Active ones by default. */
  readonly archived?: "active" | "archived" | "all" | undefined;
  readonly limit: number;
  /** Only for housekeeping: people never see temporary chats in a list. */
  readonly withTemporary?: boolean | undefined;
}

/** Top-level sessions, the pinned ones first and then the latest active. */
export function listSessions(
  database: Database,
  sessions: RecordTable<SessionRow>,
  filter: SessionFilter,
): SessionSummary[] {
  const conditions = ["parent_session_id IS NULL"];
  const values: SqlValue[] = [];
  const require = (condition: string, ...bound: SqlValue[]) => {
    conditions.push(condition);
    values.push(...bound);
  };
  if (!filter.withTemporary) require(NOT_TEMPORARY_SQL);
  if (filter.archived === "archived") require("archived_at IS NOT NULL");
  else if (filter.archived !== "all") require("archived_at IS NULL");
  if (filter.userId !== undefined) require("user_id = ?", filter.userId);
  if (filter.mode !== undefined) require("mode = ?", filter.mode);
  if (filter.projectId !== undefined) require("project_id = ?", filter.projectId);
  if (filter.ids) {
    if (filter.ids.length === 0) return [];
    require("id IN (SELECT value FROM json_each(?))", JSON.stringify(filter.ids));
  }

  const where = conditions.join(" AND ");
  const pinned = sessions.all(
    `WHERE pinned_at IS NOT NULL AND ${where} ORDER BY pinned_at DESC, updated_at DESC LIMIT ?`,
    ...values,
    filter.limit,
  );
  // Apart from the pinned ones, so that the index gives the latest without sorting all of them.
  const latest = sessions.all(
    `WHERE pinned_at IS NULL AND ${where} ORDER BY updated_at DESC LIMIT ?`,
    ...values,
    filter.limit - pinned.length,
  );
  const rows = [...pinned, ...latest];
  const produced = producedBy(database, rows);
  return rows.map((row) => ({ ...toSummary(row), produced: produced.has(row.id) }));
}

/** Takes the ids as a JSON list. The index spares it the messages, which may be long. */
export const PRODUCING_SQL = `SELECT id FROM sessions
  WHERE id IN (SELECT value FROM json_each(?)) AND (
    EXISTS (SELECT 1 FROM artifacts WHERE session_id = sessions.id)
    OR mode = 'work' AND EXISTS (
      SELECT 1 FROM messages INDEXED BY messages_that_write
        WHERE session_id = sessions.id AND role = 'assistant'
          AND (instr(parts, '"name":"Write"') > 0 OR instr(parts, '"name":"Edit"') > 0)
    )
  )`;

/** Which of the sessions made an artifact or, as a task in a folder, wrote files there. */
function producedBy(database: Database, rows: readonly SessionRow[]): ReadonlySet<string> {
  const ids = JSON.stringify(rows.map(({ id }) => id));
  const producing = database.all<{ id: string }>(PRODUCING_SQL, ids);
  return new Set(producing.map(({ id }) => id));
}
