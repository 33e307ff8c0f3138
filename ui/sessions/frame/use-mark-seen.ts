import type { SessionStatus } from "@velmora/protocol/domain";
import { useEffect } from "react";
import { rpcClient } from "../../client/rpc-client.ts";

/** A session that ended while the person looked elsewhere is news until its page is seen. */
export function useMarkSeen(sessionId: string, status: SessionStatus | undefined): void {
  useEffect(() => {
    if (!status || status === "running") return;
    const markSeen = () => {
      if (document.visibilityState !== "visible") return;
      // The mark in the sidebar stays then; the next look takes it away.
      rpcClient.call("sessions.markSeen", { id: sessionId }).catch(() => {});
    };
    markSeen();
    document.addEventListener("visibilitychange", markSeen);
    return () => document.removeEventListener("visibilitychange", markSeen);
  }, [sessionId, status]);
}
