import type { UserPrefs } from "@velmora/protocol/prefs";
import { isSubagent } from "../agent/chat/session-kinds.ts";
import { isSideChat } from "../agent/chat/side-chat.ts";
import type { SessionRow } from "../sessions/session-row.ts";
import { isTemporary, usesPersonalContext } from "../sessions/temporary.ts";

/** What one conversation may do with the person's memory and past conversations. */
export interface MemoryAccess {
  readonly read: boolean;
  /** "explicit": only what the person asks to remember. */
  readonly write: "free" | "explicit" | null;
  readonly searchChats: boolean;
  /** Whether the system may learn from the conversation by itself. */
  readonly generate: boolean;
  /** Whether it may show and keep private topics. */
  readonly sensitive: boolean;
}

export const NO_MEMORY: MemoryAccess = {
  read: false,
  write: null,
  searchChats: false,
  generate: false,
  sensitive: false,
};

export function memoryFor(session: SessionRow, { memory }: UserPrefs): MemoryAccess {
  const isOutside =
    session.userId === null ||
    session.mode === "code" ||
    isSubagent(session) ||
    !usesPersonalContext(session);
  if (isOutside) return NO_MEMORY;

  const { searchChats, sensitive, generate } = memory;
  const reading = { read: true, searchChats, sensitive };
  if (isSideChat(session) || isTemporary(session)) {
    return { ...reading, write: null, generate: false };
  }
  return { ...reading, write: generate ? "free" : "explicit", generate };
}
