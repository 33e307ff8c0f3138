import type { CoopState } from "@velmora/protocol/coop";
import { queryClient } from "../../client/query-client.ts";

export const coopStateKey = (sessionId: string) => ["coop", sessionId] as const;
export const coopTracksKey = (sessionId: string) => ["coop", sessionId, "tracks"] as const;

/**
 * Sessions that a call of this page has found shared. Their state can be asked for before the session's
 * entry in the lists tells that it is shared.
 */
export const knownCoopSessions = new Set<string>();

/** Shows what a call has answered at once; a fresh copy follows. */
export function adoptCoopState(sessionId: string, state: CoopState): CoopState {
  knownCoopSessions.add(sessionId);
  queryClient.setQueryData(coopStateKey(sessionId), state);
  void refreshCoopState(sessionId);
  return state;
}

export const refreshCoopState = (sessionId: string) =>
  queryClient.invalidateQueries({ queryKey: coopStateKey(sessionId) });

export function forgetCoopState(sessionId: string): void {
  knownCoopSessions.delete(sessionId);
  queryClient.setQueryData(coopStateKey(sessionId), null);
}
