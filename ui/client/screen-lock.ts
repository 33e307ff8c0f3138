/*
 * Follows the lock status of a local backend and asks it to lock. The first status comes from a
 * query, later ones from `lock.changed`, and both land in the same cache entry, which every user
 * of the hook reads.
 */
import { useQuery } from "@tanstack/react-query";
import type { ScreenLockStatus } from "@velmora/protocol/accounts";
import { useCallback, useEffect } from "react";
import { toast } from "sonner";
import { isLocalMode } from "./auth-flags.ts";
import { describeError } from "./describe-error.ts";
import { queryClient } from "./query-client.ts";
import { queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";

const keepStatus = (status: ScreenLockStatus) =>
  queryClient.setQueryData(queryKeys.screenLock, status);

/** Only this computer's own backend can be locked; elsewhere there is no status. */
export function useScreenLockStatus(): ScreenLockStatus | undefined {
  const isLocal = isLocalMode();
  // The function that `on` returns serves as the effect's cleanup.
  useEffect(() => (isLocal ? rpcClient.on("lock.changed", keepStatus) : undefined), [isLocal]);
  const { data } = useQuery({
    queryKey: queryKeys.screenLock,
    queryFn: () => rpcClient.call("lock.status", {}),
    enabled: isLocal,
  });
  return isLocal ? data : undefined;
}

/** Locks the app, or leads to the settings where a PIN or password is set. */
export function useLockNow(openSettings: (section: string, row: string) => void): () => void {
  const status = useScreenLockStatus();
  return useCallback(() => {
    if (!isLocalMode()) return;
    // Compares with `false` because the status is undefined until it has loaded. The lock call
    // then still goes out, and a refusal shows up as a toast.
    if (status?.enabled === false) {
      toast.message("Set a PIN or password first", { description: "Then Velmora can lock." });
      openSettings("account", "account.screenLock");
      return;
    }
    rpcClient
      .call("lock.lock", {})
      .catch((error: unknown) => toast.error(describeError(error).message));
  }, [status?.enabled, openSettings]);
}
