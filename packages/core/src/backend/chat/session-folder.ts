import type { SessionRow } from "../../sessions/session-row.ts";
import { isTemporary } from "../../sessions/temporary.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import type { WorkspaceManager } from "../../workspaces/workspace-manager.ts";

export type FolderOfSession = Pick<SessionRow, "userId" | "workspaceId">;
interface WithFolder {
  readonly userId: string;
  readonly workspaceId: string;
}

/** A session without an account has nobody whose folder it could open. */
export const hasFolder = <Session extends FolderOfSession>(
  session: Session,
): session is Session & WithFolder => session.userId !== null && session.workspaceId !== null;

/**
 * Whether the folder shapes the session: its rules, hooks and skills count, and attached files go
 * there. A temporary chat may have a folder for its commands, but never that.
 */
export const worksInFolder = (session: SessionRow): session is SessionRow & WithFolder =>
  hasFolder(session) && !(session.mode === "chat" && isTemporary(session));

export async function openFolder(
  { workspaces }: { readonly workspaces: Pick<WorkspaceManager, "open"> },
  session: FolderOfSession,
): Promise<Workspace | null> {
  return hasFolder(session) ? workspaces.open(session.userId, session.workspaceId) : null;
}
