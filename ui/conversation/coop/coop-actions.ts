/*
 * Wraps the calls for one shared session and keeps this window's cached state in step with them.
 * Where a call answers with a new state, `adoptCoopState` shows it at once; others go through
 * `refreshing`, which asks for the state again.
 */
import type { CoopSettingsPatch, ModelsChoice } from "@velmora/protocol/coop";
import { rpcClient } from "../../client/rpc-client.ts";
import { adoptCoopState, forgetCoopState, refreshCoopState } from "./coop-queries.ts";

/** What can be done with one shared session. Failures go to the caller. */
export function coopActions(sessionId: string) {
  /** Whatever came of it, what this window shows may be old now. */
  const refreshing = async <Result>(call: Promise<Result>): Promise<Result> => {
    try {
      return await call;
    } finally {
      // Runs after a failure too, and isn't awaited, so the caller gets the result or error
      // without waiting for the new state.
      void refreshCoopState(sessionId);
    }
  };
  const { call } = rpcClient;
  return {
    refresh: () => refreshCoopState(sessionId),
    // If the call fails, the await throws before anything is adopted, so the cache stays
    // untouched.
    start: async () => adoptCoopState(sessionId, await call("coop.start", { sessionId })),
    invite: () => refreshing(call("coop.invite", { sessionId })),
    add: async (userIds: string[], role: "editor" | "viewer") =>
      adoptCoopState(sessionId, await call("coop.add", { sessionId, userIds, role })),
    admit: (knockId: string, allow: boolean) =>
      refreshing(call("coop.admit", { sessionId, knockId, allow })),
    settings: async (settings: CoopSettingsPatch) =>
      adoptCoopState(sessionId, await call("coop.settings", { sessionId, settings })),
    participant: async (
      participantId: string,
      changes: { role?: "editor" | "viewer"; trusted?: boolean },
    ) =>
      adoptCoopState(
        sessionId,
        await call("coop.participant", { sessionId, participantId, ...changes }),
      ),
    remove: (participantId: string) =>
      refreshing(call("coop.remove", { sessionId, participantId })),
    models: async (models: ModelsChoice, model: string | null) =>
      adoptCoopState(sessionId, await call("coop.models", { sessionId, models, model })),
    // Passes the answer straight on, without touching the cached state.
    lend: (lend: boolean) => call("coop.lend", { sessionId, lend }),
    navigate: async (on: boolean) =>
      adoptCoopState(sessionId, await call("coop.navigate", { sessionId, on })),
    leave: () => refreshing(call("coop.leave", { sessionId })),
    end: async () => {
      // Must succeed first: after a failure the session is still remembered as shared.
      await call("coop.end", { sessionId });
      forgetCoopState(sessionId);
    },
  };
}
