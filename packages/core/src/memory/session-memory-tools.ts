/*
 * Puts together the tools that a model gets in one conversation, depending on what its access
 * allows. Two backends close over the person, the session and the access, so these come from the
 * caller and not from what the model passes in. An update runs from the tool's input through
 * `opOf` to the injected `change`, and `answerOf` puts the outcome into words.
 */
import { type MemoryChange, memoryLines } from "@velmora/protocol/memory";
import type { SessionRepo } from "../sessions/session-repo.ts";
import type { SessionRow } from "../sessions/session-row.ts";
import type { Database } from "../store/database.ts";
import { type AgentTool, type ToolOutput, textOutput } from "../tools/agent-tool.ts";
import type { ApplyContext } from "./apply-op.ts";
import { chatSearchResult, searchChats } from "./chat-search.ts";
import { type ChatToolBackend, createChatReadTool, createChatSearchTool } from "./chat-tools.ts";
import type { MemoryAccess } from "./memory-access.ts";
import { type MemoryRepo, visibleIn } from "./memory-repo.ts";
import {
  createMemorySearchTool,
  createMemoryUpdateTool,
  createMemoryViewTool,
  MEMORY_SEARCH_MAX,
  type MemoryToolBackend,
  type MemoryUpdateInput,
} from "./memory-tools.ts";
import type { ModelOp } from "./model-ops.ts";
import { readChat } from "./read-chat.ts";

/**
 * Goes to `readApart` together with the function from the same module. The path is relative to
 * this module, so moving either file means changing it.
 */
const CHAT_SEARCH = new URL("./chat-search.ts", import.meta.url).href;

export interface SessionMemoryToolsDeps {
  readonly database: Database;
  readonly sessions: Pick<SessionRepo, "getRow" | "branch">;
  readonly repo: MemoryRepo;
  /** Makes the change when it is the person's turn, or answers in a sentence why it can't be made. */
  readonly change: (op: ModelOp, context: ApplyContext) => Promise<MemoryChange | string>;
}

/** The tools that a conversation's access to memory and past conversations allows. */
export function sessionMemoryTools(
  deps: SessionMemoryToolsDeps,
  userId: string,
  session: SessionRow,
  access: MemoryAccess,
): AgentTool[] {
  const { database, sessions, repo, change } = deps;
  const { projectId } = session;
  const { read, write, searchChats: mayReadChats, sensitive } = access;
  const memory: MemoryToolBackend = {
    search: (query) =>
      repo.search(userId, query, { limit: MEMORY_SEARCH_MAX, sensitive, projectId }),
    // `getMany` is told neither the project nor whether sensitive entries are allowed, so both are
    // checked here. Ids that fail are left out without a word.
    view: (ids) =>
      repo
        .getMany(userId, ids)
        .filter((entry) => (sensitive || !entry.sensitive) && visibleIn(entry, projectId)),
    update: async (input) => {
      const context = { userId, sessionId: session.id, sensitive, scope: projectId };
      return answerOf(await change(opOf(input), { ...context, source: "chat" }));
    },
  };
  // A side chat has its main conversation in view.
  const excluded = session.parentSessionId ?? session.id;
  const chats: ChatToolBackend = {
    search: async (query, limit) => {
      const search = { userId, excluded, query, ...(limit !== undefined && { limit }) };
      return chatSearchResult(
        query,
        await database.readApart(userId, CHAT_SEARCH, searchChats, search),
      );
    },
    // The person and the excluded conversation come after the spread, so nothing in `reading` can
    // replace them.
    read: (reading) => readChat(sessions, { ...reading, userId, excluded }),
  };
  // The three permissions are independent: with `write` but not `read`, the model can change
  // memories but gets no tool to search or view them.
  return [
    ...(read ? [createMemorySearchTool(memory), createMemoryViewTool(memory)] : []),
    ...(write ? [createMemoryUpdateTool(memory, write === "explicit")] : []),
    ...(mayReadChats ? [createChatSearchTool(chats), createChatReadTool(chats)] : []),
  ];
}

/** In a conversation, `details` of an update only ever add facts. */
function opOf({ op, id, section, details, remove, ...given }: MemoryUpdateInput): ModelOp {
  const { title, summary, replace, private_topic: personal } = given;
  // Stays undefined when no details were given, which keeps "not mentioned" apart from an empty
  // list.
  const facts = details === undefined ? undefined : memoryLines(details);
  // An empty `id` counts as none. Each item of `remove` goes through `memoryLines` as `details`
  // do, and the resulting lists are joined into one.
  return {
    op,
    id: id || undefined,
    section,
    title,
    summary,
    ...(op === "update" ? { add: facts } : { details: facts }),
    replace,
    remove: remove?.flatMap(memoryLines),
    personal,
  };
}

/** The window reads the entry's title and id back from this sentence. */
function answerOf(made: MemoryChange | string): ToolOutput {
  // A bare string is the reason why nothing was changed; a change that was made arrives as an
  // object, and a deleted one reads like `Forgot the memory "Boat" (id: m1).`
  if (typeof made === "string") return textOutput(made, true);
  const verb = { created: "Saved", updated: "Updated", deleted: "Forgot" }[made.op];
  return textOutput(`${verb} the memory "${made.title}" (id: ${made.id}).`);
}
