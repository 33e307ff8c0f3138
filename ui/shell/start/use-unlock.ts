import { isRecord, RpcError } from "@velmora/protocol/rpc/jsonrpc";
import { useState } from "react";
import { describeError, errorCode } from "../../client/describe-error.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useNowTicker } from "../../client/use-now-ticker.ts";

/** Tries what the person types on the app lock, and keeps the waits that the backend imposes. */
export function useUnlock(firstRetryAt: number | null) {
  const [secret, setSecret] = useState("");
  const [error, setError] = useState<string>();
  const [isBusy, setIsBusy] = useState(false);
  const [retryAt, setRetryAt] = useState(firstRetryAt);
  const now = useNowTicker(retryAt !== null);
  const wait = Math.max(0, (retryAt ?? 0) - now);

  const unlock = async () => {
    if (!secret || isBusy || wait > 0) return;
    setIsBusy(true);
    setError(undefined);
    try {
      // The backend tells every window of it, and the lock screen goes.
      await rpcClient.call("lock.unlock", { secret });
    } catch (failure) {
      setSecret("");
      setRetryAt(retryAtOf(failure));
      // The countdown says it.
      if (errorCode(failure) !== "rate_limited") setError(describeError(failure).message);
    } finally {
      setIsBusy(false);
    }
  };
  return { secret, setSecret, error, isBusy, wait, unlock };
}

function retryAtOf(failure: unknown): number | null {
  const data = failure instanceof RpcError ? failure.data : undefined;
  return isRecord(data) && typeof data.retryAt === "number" ? data.retryAt : null;
}
