import { useEffect } from "react";
import { queryClient } from "../../client/query-client.ts";
import { queryKeys } from "../../client/query-keys.ts";
import type { SessionState } from "../../conversation/session-state.ts";

/** Looks at the folder again whenever the agent may have changed it. */
export function useFolderRefresh(
  workspaceId: string | null | undefined,
  { messages, tasks }: SessionState,
  isWorking: boolean,
): void {
  const toolMessages = messages.filter(({ role }) => role === "tool").length;
  const endedTasks = tasks.filter(({ endedAt }) => endedAt !== null).length;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them tells of finished work
  useEffect(() => {
    if (workspaceId)
      void queryClient.invalidateQueries({ queryKey: queryKeys.workspace(workspaceId) });
  }, [workspaceId, toolMessages, endedTasks, isWorking]);
}
