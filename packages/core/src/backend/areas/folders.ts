/*
 * Builds the manager of workspaces and tells the host which local folders are in use. What the
 * manager gets depends on the surface: a desktop has its own runner and chat sandboxes, anything
 * else a sandbox shell. Remote folders are reached through callbacks to SSH access and codespaces.
 */
import { join } from "node:path";
import { hostRunnerBinary } from "../../workspaces/runner-client.ts";
import { sandboxShell } from "../../workspaces/sandbox/sandbox-shell.ts";
import { WorkspaceManager } from "../../workspaces/workspace-manager.ts";
import type { Area } from "../area.ts";
import { workspaceHandlers } from "../handlers/workspaces.ts";
import type { Services } from "../services.ts";

export interface FolderServices {
  /** Only what callers see of it, so that tests can play it. */
  readonly workspaces: Pick<WorkspaceManager, keyof WorkspaceManager>;
}

export const folders: Area = {
  build: (services): FolderServices => ({ workspaces: workspaceManager(services) }),
  wire,
  handlers: [workspaceHandlers],
};

function workspaceManager(services: Services): WorkspaceManager {
  const { platform, database, deviceLinks, sshAccess, codespaces } = services;
  // A missing `runnerDir` becomes null here, so the checks below have a single value for "none".
  const { surface, dataDir, env, logger, folderTrusted, runnerDir = null } = platform;
  const isDesktop = surface === "desktop";
  // On a desktop with a runner folder, `runnerBinary` is set and `sandboxShell` is null. On a
  // server it is the other way round, and `chatSandboxDir` is null too.
  return new WorkspaceManager({
    database,
    env,
    runnerDir,
    runnerBinary: isDesktop && runnerDir !== null ? hostRunnerBinary(runnerDir) : null,
    scratchDir: join(dataDir, "scratch-workspaces"),
    chatSandboxDir: isDesktop ? join(dataDir, "chat-sandboxes") : null,
    sandboxShell: isDesktop ? null : sandboxShell(env, dataDir),
    devices: deviceLinks,
    // `sshAccess` and `codespaces` are taken from `services` above, so their area has to be built
    // before this one, even though these callbacks run later.
    deviceSsh: (userId, deviceId, host) => sshAccess.onDevice(userId, deviceId, host),
    sshShell: (userId, host) => sshAccess.shell(userId, host),
    codespaceShell: (userId, name) => codespaces.shell(userId, name),
    wakeCodespace: (userId, name, onWaking) => codespaces.wake(userId, name, onWaking),
    codespaceWaking: (id, isWaking) => {
      // The chat is built long after the folders, hence the lookup at this point. Nobody waits for
      // the promise, so its failure is logged here.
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
  // Covers the roots that are known by now; the manager was given the same function when it was
  // built. A platform without it skips the loop.
  if (folderTrusted) for (const root of workspaces.localRoots()) folderTrusted(root);
}
