/*
 * Answers a conversation's questions about its folder and lets it move to another one. Having a
 * folder is enough to open it or move from it, while attachments go there only if the folder also
 * shapes the session. Without a folder, opening, attachments and git give null, but the two ways
 * of moving throw.
 */
import type { FoldersPort } from "../../agent/ports.ts";
import { repositorySnapshot } from "../../workspaces/git/repository-snapshot.ts";
import { WorkspaceError } from "../../workspaces/workspace-error.ts";
import { sendWorkspaces } from "../clients/send-workspaces.ts";
import type { Services } from "../services.ts";
import { folderContext } from "./folder-context.ts";
import { hasFolder, openFolder, worksInFolder } from "./session-folder.ts";

/** The folders of sessions, as conversations use them. */
export function sessionFolders(services: Services): FoldersPort {
  const { workspaces } = services;
  return {
    open: (session) => openFolder(services, session),
    forAttachments: async (session) => {
      if (!worksInFolder(session)) return null;
      const { userId, workspaceId } = session;
      const workspace = await workspaces.open(userId, workspaceId);
      // The opened workspace isn't asked whether it is scratch; the person's list is, and a
      // workspace absent from it counts as not scratch.
      const listed = await workspaces.list(userId);
      return {
        workspace,
        scratch: listed.some(({ id, scratch }) => id === workspaceId && scratch),
      };
    },
    context: (session) => folderContext(services, session),
    git: async (session) => {
      const folder = await openFolder(services, session);
      return folder && repositorySnapshot(folder);
    },
    moveTarget: async (session, workspaceId) => {
      if (!hasFolder(session)) throw nothingToMoveFrom();
      return workspaces.moveTarget(session.userId, session.workspaceId, workspaceId);
    },
    openFrom: async (session, path) => {
      if (!hasFolder(session)) throw nothingToMoveFrom();
      const folder = await workspaces.openFrom(session.userId, session.workspaceId, path);
      // Sent once the folder has opened, so a failed move announces nothing.
      await sendWorkspaces(services, session.userId);
      return folder;
    },
  };
}

const nothingToMoveFrom = () => new WorkspaceError("This session has no folder to move from.");
