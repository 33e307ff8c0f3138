import { useQuery } from "@tanstack/react-query";
import type { Participant } from "@velmora/protocol/coop";
import { useEffect, useMemo, useRef } from "react";
import { queryClient } from "../../client/query-client.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import type { SessionState } from "../session-state.ts";
import {
  coopStateKey,
  coopTracksKey,
  knownCoopSessions,
  refreshCoopState,
} from "./coop-queries.ts";
import { type CoopView, coopView, isCoopSession } from "./coop-view.ts";

const TYPING_PING_INTERVAL_MS = 2000;

/** Who takes part in an open conversation. Its page calls this once and hands it down by `CoopContext`. */
export function useCoopView({ session, participants, hostAway }: SessionState): CoopView {
  const id = session?.id ?? "";
  const mayBeShared = isCoopSession(session) || knownCoopSessions.has(id);
  const { data: state = null } = useQuery({
    queryKey: coopStateKey(id),
    queryFn: () => rpcClient.call("coop.state", { sessionId: id }),
    enabled: session !== null && !session.temporary && mayBeShared,
    retry: false,
    staleTime: 30_000,
  });

  useEffect(() => {
    // The tracks too: whatever becomes of one, everybody hears who is present again.
    if (participants || hostAway !== undefined) void refreshCoopState(id);
  }, [id, participants, hostAway]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a turn's end may end a track's work
  useEffect(() => {
    void queryClient.invalidateQueries({ queryKey: coopTracksKey(id) });
  }, [id, session?.status]);

  const remembered = useRef(new Map<string, Participant>());
  const lastPing = useRef(0);
  return useMemo(() => {
    for (const person of [...(state?.participants ?? []), ...(participants ?? [])])
      remembered.current.set(person.id, person);
    const typing = () => {
      if (Date.now() - lastPing.current < TYPING_PING_INTERVAL_MS) return;
      lastPing.current = Date.now();
      // Nobody misses a typing sign that didn't arrive.
      rpcClient.call("coop.typing", { sessionId: id }).catch(() => {});
    };
    const facts = { session, state, present: participants, hostAway };
    return coopView({ ...facts, remembered: remembered.current }, typing);
  }, [id, session, state, participants, hostAway]);
}
