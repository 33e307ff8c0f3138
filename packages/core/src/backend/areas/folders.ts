import { join } from "node:path";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import type { FoldersPort } from "../../agent/ports.ts";
import { hostRunnerBinary } from "../../workspaces/runner-client.ts";
import { sandboxShell } from "../../workspaces/sandbox/sandbox-shell.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import { WorkspaceManager } from "../../workspaces/workspace-manager.ts";
import type { Area } from "../area.ts";
import { workspaceHandlers } from "../handlers/workspaces.ts";
import type { Services } from "../services.ts";

export interface FolderServices {
  readonly workspaces: Workspaces;
}

/**
 * The folders that people work in. What can't be opened, made or reached fails with a
 * `WorkspaceError`, or with the `SshError` of the machine it lies on.
 */
export interface Workspaces {
  /** The most recently used first, with those that were made for single sessions. */
  list(userId: string): Promise<WorkspaceSummary[]>;
  /** Opened again, it is the same object, whatever became of its runner in the meantime. */
  open(userId: string, id: string): Promise<Workspace>;
  /** Opens a path on the machine that holds the person's folder of this id, and keeps it in their list. */
  openFrom(userId: string, id: string, path: string): Promise<Workspace>;
  /** Both folders, if a session may move from one to the other. */
  moveTarget(userId: string, fromId: string, toId: string): ReturnType<FoldersPort["moveTarget"]>;

  /** Adds a folder of this machine or, on a server, of the person's linked device. */
  addLocal(userId: string, path: string, deviceId?: string | null): Promise<WorkspaceSummary>;
  /** With a device, the host is reached from there. */
  addSsh(
    userId: string,
    host: string,
    path: string,
    deviceId?: string | null,
  ): Promise<WorkspaceSummary>;
  /** Adds the checkout at `root`. Its own settings count only once the person trusts it. */
  addCodespace(
    userId: string,
    name: string,
    root: string,
    trusted: boolean,
  ): Promise<WorkspaceSummary>;
  trust(userId: string, id: string): Promise<WorkspaceSummary>;
  /** Takes the folder off the list; it stays on its disk. */
  remove(userId: string, id: string): Promise<void>;

  /** The folders within one of an SSH host's, by default the home folder. */
  browseRemote(
    userId: string,
    host: string,
    path?: string | null,
    deviceId?: string | null,
  ): Promise<{ readonly path: string; readonly home: string; readonly dirs: string[] }>;
  /** Answers the new folder's path. */
  createRemoteFolder(
    userId: string,
    host: string,
    parent: string,
    name: string,
    deviceId?: string | null,
  ): Promise<string>;

  /** The linked computer that holds the folder or reaches it. */
  deviceOf(userId: string, id: string): Promise<string | null>;
  /** The people's own folders on this machine. */
  localRoots(): string[];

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
  build: (services): FolderServices => ({ workspaces: workspaceManager(services) }),
  wire,
  handlers: [workspaceHandlers],
};

function workspaceManager(services: Services): Workspaces {
  const { platform, database, deviceLinks, sshAccess, codespaces } = services;
  const { surface, dataDir, env, logger, folderTrusted, runnerDir = null } = platform;
  const isDesktop = surface === "desktop";
  return new WorkspaceManager({
    database,
    env,
    runnerDir,
    runnerBinary: isDesktop && runnerDir !== null ? hostRunnerBinary(runnerDir) : null,
    scratchDir: join(dataDir, "scratch-workspaces"),
    chatSandboxDir: isDesktop ? join(dataDir, "chat-sandboxes") : null,
    sandboxShell: isDesktop ? null : sandboxShell(env, dataDir),
    devices: deviceLinks,
    deviceSsh: (userId, deviceId, host) => sshAccess.onDevice(userId, deviceId, host),
    sshShell: (userId, host) => sshAccess.shell(userId, host),
    codespaceShell: (userId, name) => codespaces.shell(userId, name),
    wakeCodespace: (userId, name, onWaking) => codespaces.wake(userId, name, onWaking),
    codespaceWaking: (id, isWaking) => {
      services.chat
        .workspaceWaking(id, isWaking)
        .catch((error) => logger.error("telling of a waking codespace failed", error));
    },
    folderTrusted,
    log: (line) => logger.info(line),
  });
}

/** The host has to know the folders that it may show in other apps. */
function wire({ platform, workspaces }: Services): void {
  const { folderTrusted } = platform;
  if (folderTrusted) for (const root of workspaces.localRoots()) folderTrusted(root);
}
