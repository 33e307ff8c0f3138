import type { Message } from "@velmora/protocol/messages";
import type { Database } from "../store/database.ts";
import { newId } from "../store/new-id.ts";
import { type Fields, RecordTable } from "../store/record-table.ts";
import { searchTextOf } from "./search-text.ts";

/** A message as it is handed in; it is stored as of now when `createdAt` is left out. */
export type NewMessage = Omit<Message, "createdAt"> & { readonly createdAt?: number };

export type MessagePatch = Partial<Omit<Message, "id" | "sessionId">>;

/** The active branch from its root, and for messages with alternatives the ids of all of them. */
export interface Branch {
  readonly messages: Message[];
  readonly siblings: Record<string, string[]>;
}

interface MessageRow extends Message {
  readonly searchText?: string;
}

/** A message's place in the tree, which is read without its parts. */
interface Link {
  readonly row: number;
  readonly id: string;
  readonly parentId: string | null;
}

const messageFields: Fields<MessageRow> = {
  id: "value",
  sessionId: "value",
  parentId: "value",
  role: "value",
  parts: "json",
  model: "value",
  usage: "json",
  stopReason: "value",
  error: "json",
  kind: "value",
  summarizesThroughId: "value",
  searchText: "write-only",
  author: "optional",
  answerWith: "optional",
  createdAt: "value",
};

/** Creation order; messages of one millisecond keep the order in which they were stored. */
const OLDEST_FIRST = "ORDER BY created_at, rowid";

/**
 * The messages of all sessions. Those of one session hang together by their parents, so that an edit
 * or another try adds a branch beside the old one.
 */
export class MessageTree {
  readonly #database: Database;
  readonly #table: RecordTable<MessageRow>;

  constructor(database: Database) {
    this.#database = database;
    this.#table = new RecordTable(database, "messages", messageFields);
  }

  insert(message: Message): void {
    this.#table.insert({ ...message, searchText: searchTextOf(message.parts) });
  }

  update(id: string, patch: MessagePatch): void {
    const { parts } = patch;
    this.#table.update(id, parts ? { ...patch, searchText: searchTextOf(parts) } : patch);
  }

  get(id: string): Message | undefined {
    return this.#table.get(id);
  }

  ofSession(sessionId: string): Message[] {
    return this.#table.all(`WHERE session_id = ? ${OLDEST_FIRST}`, sessionId);
  }

  /** The messages from the root, or with `fromSummary` from the newest summary, down to `headId`. */
  path(headId: string | null, fromSummary: boolean): Message[] {
    // A message's kind lies behind its parts, so it is only looked at when it matters.
    const parent = fromSummary ? "iif(kind = 'compaction_summary', NULL, parent_id)" : "parent_id";
    const branch = this.#table.all(
      `WHERE rowid IN (
        WITH RECURSIVE branch (row, parent) AS (
          SELECT rowid, ${parent} FROM messages WHERE id = ?
          UNION ALL
          SELECT messages.rowid, ${parent} FROM branch JOIN messages ON id = branch.parent
        )
        SELECT row FROM branch
      )`,
      headId,
    );
    return upwards(branch, headId).reverse();
  }

  branch(sessionId: string, headId: string | null): Branch {
    const links = this.#links(sessionId);
    const rows = upwards(links, headId).map(({ row }) => row);
    const branch = this.#table.all(
      "WHERE rowid IN (SELECT value FROM json_each(?))",
      JSON.stringify(rows),
    );
    const messages = upwards(branch, headId).reverse();
    const children = Map.groupBy(links, ({ parentId }) => parentId);
    const siblings: Record<string, string[]> = {};
    for (const { id, parentId } of messages) {
      const group = children.get(parentId) ?? [];
      if (group.length > 1) siblings[id] = group.map((sibling) => sibling.id);
    }
    return { messages, siblings };
  }

  /** The person's message that the turn at `headId` answers. */
  turnStart(headId: string | null): string | null {
    const start = this.#database.get<{ id: string }>(
      `WITH RECURSIVE up (id, parent, found) AS (
        SELECT id, parent_id, role = 'user' AND kind = 'normal' FROM messages WHERE id = ?
        UNION ALL
        SELECT messages.id, parent_id, role = 'user' AND kind = 'normal'
          FROM up JOIN messages ON messages.id = up.parent WHERE NOT found
      )
      SELECT id FROM up WHERE found`,
      headId,
    );
    return start?.id ?? null;
  }

  /** The end of the newest branch below a message, or undefined when the session hasn't got it. */
  newestLeaf(sessionId: string, messageId: string): string | undefined {
    const links = this.#links(sessionId);
    if (!links.some(({ id }) => id === messageId)) return undefined;
    const newestChild = new Map(links.map(({ id, parentId }) => [parentId, id]));
    let leaf = messageId;
    for (let next = newestChild.get(leaf); next !== undefined; next = newestChild.get(leaf)) {
      leaf = next;
    }
    return leaf;
  }

  /** Copies the branch that ends at `headId` into another session; answers the copy's end. */
  copyBranch(headId: string | null, sessionId: string): string | null {
    return this.copy(this.path(headId, false), sessionId);
  }

  /** Copies messages, parents first, into another session; answers the copy of the last one. */
  copy(messages: readonly Message[], sessionId: string): string | null {
    const copies = new Map<string, string>();
    const copyOf = (id: string | null) => (id === null ? null : (copies.get(id) ?? null));
    for (const message of messages) {
      const id = newId();
      this.insert({
        ...message,
        id,
        sessionId,
        parentId: copyOf(message.parentId),
        summarizesThroughId: copyOf(message.summarizesThroughId),
      });
      // Only now: messages from elsewhere may be each other's parents, which nobody could read.
      copies.set(message.id, id);
    }
    return copyOf(messages.at(-1)?.id ?? null);
  }

  #links(sessionId: string): Link[] {
    return this.#database.all(
      `SELECT rowid AS row, id, parent_id AS parentId FROM messages WHERE session_id = ? ${OLDEST_FIRST}`,
      sessionId,
    );
  }
}

/** Follows the parents from a message as far as `known` goes. */
function upwards<Known extends Pick<Message, "id" | "parentId">>(
  known: readonly Known[],
  headId: string | null,
): Known[] {
  const byId = new Map<string | null, Known>(known.map((message) => [message.id, message]));
  const chain: Known[] = [];
  for (let next = byId.get(headId); next; next = byId.get(next.parentId)) chain.push(next);
  return chain;
}
