import { useState } from "react";
import { describeError } from "../../client/describe-error.ts";
import { queryClient } from "../../client/query-client.ts";
import { queryKeys } from "../../client/query-keys.ts";

export interface GitAction {
  /** The name of what runs. */
  readonly pending: string | null;
  /** Why the last one failed, in git's own words. */
  readonly error: string | null;
  readonly run: (name: string, call: () => Promise<unknown>) => Promise<boolean>;
}

/** Runs git actions of one folder and looks at it again after each. */
export function useGitAction(workspaceId: string): GitAction {
  const [pending, setPending] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  const run = async (name: string, call: () => Promise<unknown>) => {
    setPending(name);
    setError(null);
    try {
      await call();
      return true;
    } catch (failure) {
      setError(describeError(failure).message);
      return false;
    } finally {
      setPending(null);
      void queryClient.invalidateQueries({ queryKey: queryKeys.workspace(workspaceId) });
    }
  };
  return { pending, error, run };
}
