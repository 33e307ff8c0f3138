import type { SessionSummary, TemporaryMode } from "@velmora/protocol/domain";
import type { Message } from "@velmora/protocol/messages";
import { Refusal } from "@velmora/protocol/refusal";
import type { Mode } from "@velmora/protocol/settings";
import type { Database } from "../store/database.ts";
import { newId } from "../store/new-id.ts";
import { RecordTable } from "../store/record-table.ts";
import { withoutBlocked } from "./blocked-messages.ts";
import { type Branch, type MessagePatch, MessageTree, type NewMessage } from "./message-tree.ts";
import { listSessions, type SessionFilter } from "./session-list.ts";
import { type SessionRow, sessionFields, toSummary } from "./session-row.ts";
import { searchSessionIds } from "./session-search.ts";
import { withDescendants } from "./with-descendants.ts";

/** A new session; what is left out is null or the default, and `temporary` follows the parent. */
export type NewSession = Pick<SessionRow, "mode"> &
  Partial<
    Pick<
      SessionRow,
      | "userId"
      | "projectId"
      | "model"
      | "effort"
      | "workspaceId"
      | "permissionMode"
      | "parentSessionId"
      | "groupId"
      | "title"
      | "overrides"
    >
  > & { readonly temporary?: TemporaryMode | null };

export type SessionPatch = Partial<Omit<SessionRow, "id">>;

/** Who put which emoji on a message, both in the order in which they came. */
export interface Reaction {
  readonly emoji: string;
  readonly participants: string[];
}

const SEARCH = new URL("./session-search.ts", import.meta.url).href;

/** The store of conversations: each session's row, and its tree of messages. */
export class SessionRepo {
  readonly #database: Database;
  readonly #sessions: RecordTable<SessionRow>;
  readonly #messages: MessageTree;
  readonly #now: () => number;

  constructor(database: Database, now: () => number = Date.now) {
    this.#database = database;
    this.#sessions = new RecordTable(database, "sessions", sessionFields);
    this.#messages = new MessageTree(database);
    this.#now = now;
  }

  async create(session: NewSession): Promise<SessionSummary> {
    return toSummary(this.#create(session));
  }

  /** Begins a session with copies of another one's messages, parents first. */
  async createFrom(messages: readonly Message[], session: NewSession): Promise<SessionSummary> {
    return this.#database.transaction(() => {
      const { id } = this.#create(session);
      return toSummary(this.#update(id, { headMessageId: this.#messages.copy(messages, id) }));
    });
  }

  async getRow(id: string): Promise<SessionRow | undefined> {
    return this.#sessions.get(id);
  }

  async get(id: string): Promise<SessionSummary | undefined> {
    const row = this.#sessions.get(id);
    return row && toSummary(row);
  }

  /** `query` are words in the messages, or a piece of the title. */
  async list({
    query,
    ...filter
  }: SessionFilter & { readonly query?: string | undefined }): Promise<SessionSummary[]> {
    const ids = query?.trim() ? await this.searchSessionIds(query, filter.userId) : undefined;
    return listSessions(this.#database, this.#sessions, { ...filter, ids });
  }

  /** Top-level sessions, of one person when `userId` is given, that match the query. */
  searchSessionIds(query: string, userId?: string): Promise<string[]> {
    const search = { query, userId };
    return this.#database.readApart(userId ?? "", SEARCH, searchSessionIds, search);
  }

  /** Writes what counts as activity: the session moves up in the recent list. */
  async update(id: string, patch: SessionPatch): Promise<SessionSummary> {
    return toSummary(this.#update(id, patch));
  }

  /** Writes bookkeeping, which must not reorder the recent list. */
  async patchQuietly(id: string, patch: SessionPatch): Promise<void> {
    this.#sessions.update(id, patch);
  }

  /** Makes a temporary chat an ordinary one, with all that it started. */
  async keep(id: string): Promise<SessionSummary> {
    this.#database.run(`UPDATE sessions SET temporary = NULL WHERE id IN ${withDescendants}`, id);
    return toSummary(this.#existing(id));
  }

  /** Clears the mark that a turn ended unseen; null when there was none. */
  async markSeen(id: string): Promise<SessionSummary | null> {
    const row = this.#sessions.get(id);
    if (!row || row.finishedUnseenAt === null) return null;
    this.#sessions.update(id, { finishedUnseenAt: null });
    return toSummary({ ...row, finishedUnseenAt: null });
  }

  async children(id: string): Promise<SessionRow[]> {
    return this.#sessions.all("WHERE parent_session_id = ? ORDER BY created_at, rowid", id);
  }

  async temporaryIdleSince(time: number): Promise<SessionRow[]> {
    return this.#sessions.all(
      "WHERE temporary IS NOT NULL AND parent_session_id IS NULL AND updated_at < ?",
      time,
    );
  }

  async delete(id: string): Promise<void> {
    this.#database.run(`DELETE FROM sessions WHERE id IN ${withDescendants}`, id);
  }

  /** Copies the active branch into a session of its own; with `into`, it goes on in another mode. */
  async fork(id: string, into?: Mode): Promise<SessionSummary> {
    return this.#database.transaction(() => {
      const source = this.#existing(id);
      const moves = into !== undefined && into !== source.mode;
      const forkTitle = source.title && `Fork of ${source.title}`;
      const copy = this.#create({
        mode: into ?? source.mode,
        userId: source.userId,
        projectId: source.projectId,
        model: source.model,
        effort: source.effort,
        workspaceId: source.workspaceId,
        permissionMode: source.permissionMode,
        overrides: source.overrides,
        temporary: source.temporary,
        title: moves ? source.title : forkTitle,
      });
      this.#sessions.update(copy.id, {
        headMessageId: this.#messages.copyBranch(source.headMessageId, copy.id),
        todos: source.todos,
        groupId: source.groupId,
        // A session in another mode puts together a system prompt of its own.
        systemSnapshot: moves ? null : source.systemSnapshot,
        toolsSnapshot: moves ? null : source.toolsSnapshot,
      });
      return toSummary(this.#existing(copy.id));
    });
  }

  /** For the backend's start: no run outlives it, and no question can be answered any more. */
  async markRunningAsInterrupted(): Promise<string[]> {
    const cutOff = this.#database.all<{ id: string }>(
      `UPDATE sessions SET status = 'interrupted', pending = NULL
        WHERE status IN ('running', 'waiting') RETURNING id`,
    );
    return cutOff.map(({ id }) => id);
  }

  /** Stores a message and, unless `setHead` is false, continues the active branch with it. */
  async insertMessage(
    message: NewMessage,
    { setHead = true }: { readonly setHead?: boolean } = {},
  ): Promise<Message> {
    const stored = { ...message, createdAt: message.createdAt ?? this.#now() };
    this.#database.transaction(() => {
      this.#messages.insert(stored);
      if (setHead) this.#update(message.sessionId, { headMessageId: message.id });
    });
    return stored;
  }

  /** Continues the active branch from wherever it ends now. */
  async appendMessage(message: Omit<NewMessage, "parentId">): Promise<Message> {
    const { headMessageId } = this.#existing(message.sessionId);
    return this.insertMessage({ ...message, parentId: headMessageId });
  }

  async updateMessage(id: string, patch: MessagePatch): Promise<void> {
    this.#messages.update(id, patch);
  }

  /** Removes one message that nothing follows and that is not the head. */
  async deleteMessage(id: string): Promise<void> {
    this.#database.run("DELETE FROM messages WHERE id = ?", id);
  }

  async getMessage(id: string): Promise<Message | undefined> {
    return this.#messages.get(id);
  }

  /** Whether another branch begins beside the message. */
  async hasSiblings({ id, sessionId, parentId }: Message): Promise<boolean> {
    const sql =
      "SELECT 1 FROM messages WHERE session_id = ? AND parent_id IS ? AND id <> ? LIMIT 1";
    return this.#database.get(sql, sessionId, parentId, id) !== undefined;
  }

  async allMessages(sessionId: string): Promise<Message[]> {
    return this.#messages.ofSession(sessionId);
  }

  async path(headId: string | null, fromSummary = false): Promise<Message[]> {
    return this.#messages.path(headId, fromSummary);
  }

  async branch(id: string): Promise<Branch> {
    return this.#messages.branch(id, this.#existing(id).headMessageId);
  }

  /** What the model is sent: the active branch from its newest summary on. */
  async history(id: string): Promise<Message[]> {
    return withoutBlocked(this.#messages.path(this.#existing(id).headMessageId, true));
  }

  /** The person's message with which the current turn began. */
  async currentTurn(id: string): Promise<string | null> {
    return this.#messages.turnStart(this.#sessions.get(id)?.headMessageId ?? null);
  }

  async reparent(id: string, parentId: string | null): Promise<void> {
    this.#messages.update(id, { parentId });
  }

  /** Goes on with the newest branch that holds the message. */
  async switchBranch(id: string, messageId: string): Promise<void> {
    const leaf = this.#messages.newestLeaf(id, messageId);
    if (leaf === undefined) throw new Refusal("not_found", "Message not in session");
    this.#update(id, { headMessageId: leaf });
  }

  /** The blob of the system prompt that is frozen for one guest's turns. */
  async lane(id: string, lane: string): Promise<string | null> {
    const row = this.#database.get<{ snapshot: string | null }>(
      "SELECT system_snapshot AS snapshot FROM session_lanes WHERE session_id = ? AND lane = ?",
      id,
      lane,
    );
    const snapshot: unknown = JSON.parse(row?.snapshot ?? "null");
    return typeof snapshot === "string" ? snapshot : null;
  }

  async setLane(id: string, lane: string, snapshot: string): Promise<void> {
    this.#database.run(
      `INSERT INTO session_lanes (session_id, lane, system_snapshot, updated_at) VALUES (?, ?, ?, ?)
        ON CONFLICT (session_id, lane) DO UPDATE SET
          system_snapshot = excluded.system_snapshot, updated_at = excluded.updated_at`,
      id,
      lane,
      JSON.stringify(snapshot),
      this.#now(),
    );
  }

  async clearLanes(id: string): Promise<void> {
    this.#database.run("DELETE FROM session_lanes WHERE session_id = ?", id);
  }

  async react(
    sessionId: string,
    messageId: string,
    participantId: string,
    emoji: string,
    on: boolean,
  ): Promise<void> {
    const reaction = [messageId, participantId, emoji];
    if (on) {
      this.#database.run(
        `INSERT INTO message_reactions (message_id, participant_id, emoji, session_id, created_at)
          VALUES (?, ?, ?, ?, ?) ON CONFLICT DO NOTHING`,
        ...reaction,
        sessionId,
        this.#now(),
      );
    } else {
      this.#database.run(
        "DELETE FROM message_reactions WHERE message_id = ? AND participant_id = ? AND emoji = ?",
        ...reaction,
      );
    }
  }

  /** The reactions on the session's messages, by message id. */
  async reactions(id: string): Promise<Record<string, Reaction[]>> {
    const rows = this.#database.all<{ message: string; emoji: string; participant: string }>(
      `SELECT message_id AS message, emoji, participant_id AS participant
        FROM message_reactions WHERE session_id = ? ORDER BY created_at, rowid`,
      id,
    );
    const reactions: Record<string, Reaction[]> = {};
    for (const { message, emoji, participant } of rows) {
      reactions[message] ??= [];
      const onMessage = reactions[message];
      const same = onMessage.find((reaction) => reaction.emoji === emoji);
      if (same) same.participants.push(participant);
      else onMessage.push({ emoji, participants: [participant] });
    }
    return reactions;
  }

  #create({ overrides, title, temporary, ...given }: NewSession): SessionRow {
    const id = newId();
    const now = this.#now();
    const parent = given.parentSessionId ? this.#sessions.get(given.parentSessionId) : undefined;
    this.#sessions.insert({
      ...given,
      id,
      temporary: temporary === undefined ? (parent?.temporary ?? null) : temporary,
      title: title ?? "",
      overrides: overrides ?? {},
      createdAt: now,
      updatedAt: now,
    });
    return this.#existing(id);
  }

  #update(id: string, patch: SessionPatch): SessionRow {
    this.#sessions.update(id, { ...patch, updatedAt: this.#now() });
    return this.#existing(id);
  }

  #existing(id: string): SessionRow {
    const row = this.#sessions.get(id);
    if (!row) throw new Error(`Session ${id} not found`);
    return row;
  }
}
