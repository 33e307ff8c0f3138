import type { SessionSummary } from "@velmora/protocol/domain";
import type { PermissionMode } from "@velmora/protocol/settings";
import { useRef, useState } from "react";
import { rpcClient } from "../../client/rpc-client.ts";
import { toastError } from "../../client/toast-error.ts";
import { useEffectivePermissionMode } from "./permission-modes.ts";

/** A session's mode, and the way to change it. A choice shows at once, before the server knows it. */
export function usePermissionMode(session: SessionSummary | null) {
  const [chosen, setChosen] = useState<PermissionMode | null>(null);
  const choices = useRef(0);
  const mode = useEffectivePermissionMode(chosen ?? session?.permissionMode);
  const choose = async (permissionMode: PermissionMode) => {
    if (!session) return;
    const choice = ++choices.current;
    setChosen(permissionMode);
    await rpcClient.call("sessions.update", { id: session.id, permissionMode }).catch(toastError);
    if (choices.current === choice) setChosen(null);
  };
  return [mode, choose] as const;
}
