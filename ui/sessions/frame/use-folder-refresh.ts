import { useEffect } from "react";
import { queryClient } from "../../client/query-client.ts";
import { queryKeys } from "../../client/query-keys.ts";
import type { SessionState } from "../../conversation/session-state.ts";

/** Looks at the folder, and at what can be undone in it, whenever the agent may have changed it. */
export function useFolderRefresh(
  workspaceId: string | null | undefined,
  { session, messages, tasks }: SessionState,
  isWorking: boolean,
): void {
  const toolMessages = messages.filter(({ role }) => role === "tool").length;
  const endedTasks = tasks.filter(({ endedAt }) => endedAt !== null).length;
  const sessionId = session?.id;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them tells of finished work
  useEffect(() => {
    if (sessionId)
      void queryClient.invalidateQueries({ queryKey: queryKeys.checkpoints(sessionId) });
    if (workspaceId)
      void queryClient.invalidateQueries({ queryKey: queryKeys.workspace(workspaceId) });
  }, [sessionId, workspaceId, toolMessages, endedTasks, isWorking]);
}
