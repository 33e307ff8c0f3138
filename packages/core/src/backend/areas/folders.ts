import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import type { FoldersPort } from "../../agent/ports.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import { WorkspaceError } from "../../workspaces/workspace-error.ts";
import type { Area } from "../area.ts";

export interface FolderServices {
  readonly workspaces: Workspaces;
}

/** The folders that people work in. What can't be opened or made fails with a `WorkspaceError`. */
export interface Workspaces {
  list(userId: string): Promise<WorkspaceSummary[]>;
  open(userId: string, id: string): Promise<Workspace>;
  /** Opens a path on the machine that holds the person's folder of this id, and keeps it in their list. */
  openFrom(userId: string, id: string, path: string): Promise<Workspace>;
  /** Both folders, if a session may move from one to the other. */
  moveTarget(userId: string, fromId: string, toId: string): ReturnType<FoldersPort["moveTarget"]>;
  /** Whether chats that need a folder can get one of their own. */
  readonly chatSandboxes: boolean;
  addChatSandbox(userId: string): Promise<WorkspaceSummary>;
  /** Makes an empty folder for one conversation: here, on a lent device or on an SSH host. */
  addScratch(
    userId: string,
    place: { readonly sshHost?: string | undefined; readonly deviceId?: string | undefined },
  ): Promise<WorkspaceSummary>;
  /** Forgets those of the scratch folders that nothing uses any more; tells whether there were any. */
  forgetScratch(userId: string, ids: readonly string[]): Promise<boolean>;
  dispose(): Promise<void>;
}

export const folders: Area = {
  build: (): FolderServices => ({
    workspaces: {
      list: async () => [],
      open: noFolder,
      openFrom: noFolder,
      moveTarget: noFolder,
      chatSandboxes: false,
      addChatSandbox: async () => {
        throw new WorkspaceError("Chats here have no sandbox.");
      },
      addScratch: async () => {
        throw new WorkspaceError(
          "Sessions without a folder need the desktop app running on this computer.",
        );
      },
      forgetScratch: async () => false,
      dispose: async () => {},
    },
  }),
};

export async function noFolder(): Promise<never> {
  throw new WorkspaceError("This workspace no longer exists.");
}
