import { setImmediate as nextTurn } from "node:timers/promises";
import {
  AUDIT_EXPORT_MAX,
  type AuditDetail,
  type AuditEvent,
  type AuditExport,
  type AuditFilter,
  type AuditPage,
  RETENTION_DAYS,
} from "@velmora/protocol/audit";
import { DAY_MS } from "../durations.ts";
import type { Database, SqlValue } from "../store/database.ts";
import { newId } from "../store/new-id.ts";
import { type Fields, RecordTable } from "../store/record-table.ts";
import type { AuditActor, AuditDraft } from "./audit-draft.ts";
import { oneLine, scrubText } from "./redaction.ts";

export interface AuditLogDeps {
  /** Only a server keeps the log; on the desktop's own backend nothing is recorded. */
  readonly enabled: () => boolean;
  readonly onError: (message: string, error: unknown) => void;
  readonly now?: () => number;
}

export interface AuditCursor {
  readonly cursor?: string | undefined;
  readonly limit?: number | undefined;
}

export const AUDIT_MAX_ROWS = 500_000;
const PAGE = { default: 50, max: 200 } as const;
const DELETED_AT_ONCE = 500;
const ERROR_INTERVAL_MS = 60_000;

const fields: Fields<AuditEvent> = {
  id: "value",
  at: "value",
  kind: "value",
  actorId: "value",
  actor: "value",
  target: "value",
  summary: "value",
  detail: "json",
  ip: "value",
};

/**
 * A server's record of what admins did and of every sign-in. Events are written in the background,
 * so that recording neither slows nor fails what it describes.
 */
export class AuditLog {
  readonly #database: Database;
  readonly #events: RecordTable<AuditEvent>;
  readonly #enabled: () => boolean;
  readonly #onError: AuditLogDeps["onError"];
  readonly #now: () => number;
  /** The last write that was asked for; it never fails. */
  #written: Promise<void> = Promise.resolve();
  #errorReportedAt = Number.NEGATIVE_INFINITY;

  constructor(database: Database, { enabled, onError, now = Date.now }: AuditLogDeps) {
    this.#database = database;
    this.#events = new RecordTable(database, "audit_events", fields);
    this.#enabled = enabled;
    this.#onError = onError;
    this.#now = now;
  }

  readonly record = (who: AuditActor, drafts: AuditDraft | readonly AuditDraft[]): void => {
    try {
      if (!this.#enabled()) return;
      const at = this.#now();
      const events = [drafts].flat().map((draft) => toEvent(who, draft, at));
      this.#written = this.#written.then(() => this.#insert(events));
    } catch (error) {
      this.#report(error);
    }
  };

  /** Waits for everything recorded so far; the database may close after it. */
  idle(): Promise<void> {
    return this.#written;
  }

  /** Newest first. A cursor or a kind that makes no sense is no failure. */
  list(filter: AuditFilter, { cursor, limit }: AuditCursor, retentionDays: number): AuditPage {
    const size = clamp(limit ?? PAGE.default, 1, PAGE.max);
    const conditions = conditionsOf(filter);
    const [, at, seq] = /^(\d{1,16}):(\d{1,16})$/.exec(cursor ?? "") ?? [];
    if (at && seq) conditions.push(["(at, rowid) < (?, ?)", Number(at), Number(seq)]);

    const events = this.#newest(conditions, size + 1);
    const shown = events.slice(0, size);
    const last = shown.at(-1);
    const next = last && events.length > size ? `${last.at}:${this.#seqOf(last)}` : null;
    return { events: shown, next, retentionDays };
  }

  export(filter: AuditFilter, retentionDays: number): AuditExport {
    const events = this.#newest(conditionsOf(filter), AUDIT_EXPORT_MAX + 1);
    return {
      exportedAt: this.#now(),
      retentionDays,
      truncated: events.length > AUDIT_EXPORT_MAX,
      events: events.slice(0, AUDIT_EXPORT_MAX),
    };
  }

  /** Deletes what is too old, or too much, and tells how many events that were. */
  async prune(retentionDays: number): Promise<number> {
    const days = clamp(Math.round(retentionDays), RETENTION_DAYS.min, RETENTION_DAYS.max);
    const oldest = this.#now() - days * DAY_MS;
    let deleted = this.#database.run("DELETE FROM audit_events WHERE at < ?", oldest);

    const left = this.#database.get<{ count: number }>(
      "SELECT count(*) AS count FROM audit_events",
    );
    let excess = (left?.count ?? 0) - AUDIT_MAX_ROWS;
    while (excess > 0) {
      deleted += this.#database.run(
        `DELETE FROM audit_events WHERE id IN
          (SELECT id FROM audit_events ORDER BY at, rowid LIMIT ?)`,
        Math.min(excess, DELETED_AT_ONCE),
      );
      excess -= DELETED_AT_ONCE;
      await nextTurn();
    }
    return deleted;
  }

  #insert(events: readonly AuditEvent[]): void {
    try {
      this.#database.transaction(() => {
        for (const event of events) this.#events.insert(event);
      });
    } catch (error) {
      this.#report(error);
    }
  }

  #report(error: unknown): void {
    const now = this.#now();
    if (now - this.#errorReportedAt < ERROR_INTERVAL_MS) return;
    this.#errorReportedAt = now;
    try {
      this.#onError("the activity log could not be written", error);
    } catch {
      // Recording must not fail its caller, even when nobody can be told.
    }
  }

  #newest(conditions: readonly Condition[], limit: number): AuditEvent[] {
    const where = ["true", ...conditions.map(([sql]) => sql)].join(" AND ");
    const values = conditions.flatMap(([, ...bound]) => bound);
    const rest = `WHERE ${where} ORDER BY at DESC, rowid DESC LIMIT ?`;
    return this.#events.all(rest, ...values, limit);
  }

  /** The order of insertion, which tells apart the events of one moment. */
  #seqOf({ id }: AuditEvent): number {
    const sql = "SELECT rowid AS seq FROM audit_events WHERE id = ?";
    return this.#database.get<{ seq: number }>(sql, id)?.seq ?? 0;
  }
}

type Condition = readonly [sql: string, ...values: SqlValue[]];

function conditionsOf({ kind, user, from, to }: AuditFilter): Condition[] {
  const conditions: Condition[] = [];
  if (kind) conditions.push(kindCondition(kind));
  if (user !== undefined) {
    const name = user.trim().toLowerCase();
    conditions.push(["(actor = ? OR lower(target) = ?)", name, name]);
  }
  if (from !== undefined) conditions.push(["at >= ?", from]);
  if (to !== undefined) conditions.push(["at <= ?", to]);
  return conditions;
}

function kindCondition(kind: string): Condition {
  if (!/^[a-z_]+(?:\.[a-z_]+)?$/.test(kind)) return ["false"];
  if (kind.includes(".")) return ["kind = ?", kind];
  // A range finds the category's kinds in the index; "/" comes right after ".".
  return ["kind > ? AND kind < ?", `${kind}.`, `${kind}/`];
}

function toEvent(who: AuditActor, draft: AuditDraft, at: number): AuditEvent {
  return {
    id: newId(),
    at,
    kind: draft.kind,
    actorId: who.actorId,
    // Lower-case, as the filter by a username looks for it.
    actor: who.actor === null ? null : oneLine(who.actor, 80).toLowerCase(),
    target: draft.target ? shown(draft.target, 200) : null,
    summary: shown(draft.summary, 300),
    detail: detailOf(draft),
    ip: who.ip === null ? null : oneLine(who.ip, 64),
  };
}

/** Scrubbed first: a cut would leave the beginning of a secret that no pattern knows any more. */
const shown = (text: string, max: number) => oneLine(scrubText(text), max);

function detailOf({ detail = {} }: AuditDraft): AuditDetail | null {
  const entries = Object.entries(detail)
    .slice(0, 12)
    .flatMap(([name, value]) => {
      if (value === undefined) return [];
      return [[oneLine(name, 40), typeof value === "string" ? shown(value, 200) : value] as const];
    });
  return entries.length > 0 ? Object.fromEntries(entries) : null;
}

const clamp = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value));
