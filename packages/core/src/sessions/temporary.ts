import type { TemporaryMode } from "@velmora/protocol/domain";

/** How long a temporary chat that nobody has open is kept. */
export const TEMPORARY_MAX_IDLE_MS = 24 * 60 * 60_000;

/** The query condition that a session is no temporary chat. */
export const NOT_TEMPORARY_SQL = "temporary IS NULL";

interface MaybeTemporary {
  readonly temporary?: TemporaryMode | null;
}

export function isTemporary(session: MaybeTemporary): boolean {
  return (session.temporary ?? null) !== null;
}

/** Whether the person's instructions, memory and projects may go into the conversation. */
export function usesPersonalContext(session: MaybeTemporary): boolean {
  return session.temporary !== "fresh";
}
