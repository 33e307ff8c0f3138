/*
 * Asks the server to stop a task and tracks that request for the button that sent it.
 */
import { useState } from "react";
import { describeError } from "../../client/describe-error.ts";
import { rpcClient } from "../../client/rpc-client.ts";

export function useStopTask(sessionId: string, taskId: string) {
  const [stopping, setStopping] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const stop = async () => {
    setError(null);
    setStopping(true);
    try {
      await rpcClient.call("tasks.stop", { sessionId, taskId });
    } catch (failure) {
      setError(describeError(failure).message);
    }
    // Reached after success and failure alike, so a refused stop can be tried again.
    setStopping(false);
  };
  return { stop, stopping, error };
}
