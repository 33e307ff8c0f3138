import { useMemo } from "react";
import type { WorkspaceFileName } from "../../client/workspace-files.ts";
import { messagesSinceLastUser } from "../../conversation/messages-since-last-user.ts";
import type { SessionState } from "../../conversation/session-state.ts";
import type { FolderRoot } from "../../conversation/steps/file-paths.ts";
import { taskOutputFiles } from "./task-output-files.ts";

const none: readonly WorkspaceFileName[] = [];

/** What was made in the folder by the whole conversation, and by its last turn once that has ended. */
export function useOutputFiles({ messages }: SessionState, root: FolderRoot, busy: boolean) {
  // Files are there when a tool has answered, and stay behind when the session moves. What the model
  // writes in between changes nothing.
  const lastGiven = messages.findLast(({ role }) => role !== "assistant");
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  const all = useMemo(
    () => (root === null ? none : taskOutputFiles(messages, root)),
    [lastGiven, root],
  );
  const ofTurn = useMemo(
    () => (root === null || busy ? none : taskOutputFiles(messagesSinceLastUser(messages), root)),
    [messages, root, busy],
  );
  return { all, ofTurn };
}
