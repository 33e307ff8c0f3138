/*
 * Answers the requests that list, search, read and compare what a workspace's folder holds. A
 * handler turns the workspace id into a folder through ownFolder, which also gets the caller's
 * context, and hands that folder to a view function. Diffs have a second path: a guest of a
 * session gets sharedDiff's answer, and ownFolder isn't asked at all.
 */
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { gitDiff } from "../../workspaces/view/git-diff.ts";
import { gitStatus } from "../../workspaces/view/git-status.ts";
import { grepFiles } from "../../workspaces/view/grep-files.ts";
import { listDir } from "../../workspaces/view/list-dir.ts";
import { FileBytesError, fileBytes, readFile } from "../../workspaces/view/read-file.ts";
import { sessionDiff } from "../../workspaces/view/session-diff.ts";
import { sharedDiff } from "../coop/shared-diff.ts";
import type { CallContext, HandlerFamily } from "../handler-family.ts";
import type { Services } from "../services.ts";
import { ownFolder } from "./own-folder.ts";

/** What people see of their folders. */
export const folderFileHandlers: HandlerFamily = (services) => ({
  "workspaces.files": async ({ workspaceId, dir }, context) =>
    listDir(await ownFolder(services, workspaceId, context), dir),

  "workspaces.findFiles": async ({ workspaceId, query }, context) =>
    services.fileIndex.findFiles(await ownFolder(services, workspaceId, context), query),

  "workspaces.readFile": async ({ workspaceId, path }, context) =>
    readFile(await ownFolder(services, workspaceId, context), path),

  "workspaces.fileBytes": async ({ workspaceId, path }, context) => {
    const folder = await ownFolder(services, workspaceId, context);
    return fileBytes(folder, path).catch((error) => {
      // Only a FileBytesError becomes file_unavailable, with its message kept; other errors pass
      // on as they are.
      throw error instanceof FileBytesError ? appError("file_unavailable", error.message) : error;
    });
  },

  "workspaces.gitStatus": async ({ workspaceId }, context) =>
    gitStatus(await ownFolder(services, workspaceId, context)),

  "workspaces.diff": async ({ workspaceId, path, compare = "head", sessionId }, context) => {
    // An empty path counts as none, so "" and a missing path both become null.
    const file = path || null;
    if (sessionId !== undefined && (await isGuest(services, sessionId, context))) {
      const session = await services.sessions.getRow(sessionId);
      // compare defaults to "head", so a guest who leaves it out is refused here. The row must
      // also belong to this workspace, or a guest could name their session together with another
      // folder.
      if (compare !== "session" || !session?.userId || session.workspaceId !== workspaceId) {
        throw appError("forbidden", "Guests see the changes this session made.");
      }
      return sharedDiff(services, sessionId, file);
    }
    const folder = await ownFolder(services, workspaceId, context);
    // Whoever gets here is no guest. For these comparisons a sessionId that came along has no
    // further effect.
    if (compare !== "session") return gitDiff(folder, file, compare);
    if (sessionId === undefined) {
      throw appError("invalid_request", "Say which session’s changes to show.");
    }
    // The versions are looked up by session and workspace together, then handed to sessionDiff
    // along with the folder.
    const versions = await services.checkpoints.firstVersions(sessionId, workspaceId);
    return sessionDiff(folder, versions, file);
  },

  "workspaces.grep": async ({ workspaceId, query }, context) =>
    grepFiles(await ownFolder(services, workspaceId, context), query),
});

/** False for the owner of the session; refuses whoever has no part in it. */
async function isGuest(
  { sessionAccess }: Services,
  sessionId: string,
  context: CallContext,
): Promise<boolean> {
  // Both a null `as` and the role "host" count as the owner.
  const { as } = await sessionAccess.sessionFor(sessionId, context, "workspaces.diff");
  return as !== null && as.role !== "host";
}
