import type { SessionSummary } from "@velmora/protocol/domain";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { toast } from "sonner";
import { rpcClient } from "../../client/rpc-client.ts";
import { toastError } from "../../client/toast-error.ts";
import { workspaceLabel } from "../../client/workspace-label.ts";
import { useWorkspaces } from "../../client/workspace-queries.ts";

/** A move can be over before the call's answer says that it waits. */
const staleWaitingMs = 5000;

/** Takes a session to other folders, and offers the way back once it is there. */
export function useSessionMove({ id, status, workspaceId }: SessionSummary) {
  const { data: folders = [] } = useWorkspaces();
  const [waiting, setWaiting] = useState<WorkspaceSummary | null>(null);
  /** Where this window sent it: what others do isn't announced here. */
  const expected = useRef<string | null>(null);

  const request = async (target: string) => {
    expected.current = target;
    try {
      const { pending } = await rpcClient.call("sessions.move", { id, workspaceId: target });
      return pending;
    } catch (error) {
      expected.current = null;
      toastError(error);
      return false;
    }
  };

  const last = useRef(workspaceId);
  const moved = useEffectEvent((from: string | null) => {
    setWaiting(null);
    if (workspaceId !== expected.current) return;
    expected.current = null;
    const folder = folders.find((one) => one.id === workspaceId);
    toast(folder ? `Moved to ${workspaceLabel(folder)}` : "Moved to another folder", {
      ...(from && { action: { label: "Undo", onClick: () => void request(from) } }),
    });
  });
  useEffect(() => {
    const from = last.current;
    last.current = workspaceId;
    if (from !== workspaceId) moved(from);
  }, [workspaceId]);

  const isBusy = status === "running" || status === "waiting";
  useEffect(() => {
    if (isBusy || !waiting) return;
    const timer = setTimeout(() => setWaiting(null), staleWaitingMs);
    return () => clearTimeout(timer);
  }, [isBusy, waiting]);

  return {
    /** Where it goes when its reply ends. */
    waiting,
    move: async (target: WorkspaceSummary) => {
      if (await request(target.id)) setWaiting(target);
    },
    /** Calls off the move that waits. */
    stay: (current: WorkspaceSummary) => {
      setWaiting(null);
      expected.current = null;
      rpcClient.call("sessions.move", { id, workspaceId: current.id }).catch(toastError);
    },
  };
}
