import type { SessionSummary } from "@velmora/protocol/domain";
import { rpcClient } from "../client/rpc-client.ts";
import { toastError } from "../client/toast-error.ts";

interface SessionChange {
  readonly pinned?: boolean;
  readonly unread?: boolean;
  readonly archived?: boolean;
  readonly groupId?: string | null;
  readonly projectId?: string | null;
}

/** The lists follow the server's events, so nothing else is done with the answer. */
export const changeSession = ({ id }: SessionSummary, change: SessionChange): void =>
  void rpcClient.call("sessions.update", { id, ...change }).catch(toastError);

export const markSeen = ({ id }: SessionSummary): void =>
  void rpcClient.call("sessions.markSeen", { id }).catch(toastError);
