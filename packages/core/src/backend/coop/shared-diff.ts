/*
 * Looks up the session's row, opens its workspace as the session's own user rather than whoever
 * asks, and gives sessionDiff the folder together with what checkpoints holds for that session and
 * workspace.
 */
import type { WorkspaceDiff } from "@velmora/protocol/workspace-view";
import { sessionDiff } from "../../workspaces/view/session-diff.ts";
import { workspaceErrors } from "../error-wrappers.ts";
import type { Services } from "../services.ts";

/** What a session changed in its folder, for the people who share it. */
export async function sharedDiff(
  { sessions, workspaces, checkpoints }: Services,
  sessionId: string,
  path: string | null,
): Promise<WorkspaceDiff> {
  const session = await sessions.getRow(sessionId);
  // A missing row, user or workspace gives an empty diff, not an error.
  if (!session?.userId || !session.workspaceId) return { diff: "", truncated: false, base: null };
  const { userId, workspaceId } = session;
  const folder = await workspaceErrors(() => workspaces.open(userId, workspaceId));
  const files = await checkpoints.firstVersions(sessionId, workspaceId);
  return sessionDiff(folder, files, path);
}
