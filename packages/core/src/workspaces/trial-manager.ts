/*
 * Builds a WorkspaceManager for a test on a temporary folder, an in-memory database and a freshly
 * built runner. Local folders, the scratch space and the home of the faked remote hosts all lie
 * under that one folder. Callers can replace any dependency, and get back the pieces they need to
 * look into the manager's work. It has to be called while a test runs, as it cleans up when that
 * test finishes.
 */
import { mkdir, realpath } from "node:fs/promises";
import { join } from "node:path";
import { onTestFinished } from "vitest";
import { buildRunner } from "../../../runner/scripts/build.ts";
import { openDatabase } from "../store/open-database.ts";
import { trialFolder } from "../trial-folder.ts";
import { DeviceLinks } from "./devices/device-links.ts";
import { hostRunnerBinary } from "./runner-client.ts";
import type { RemoteShell } from "./ssh/remote-shell.ts";
import { WorkspaceManager, type WorkspaceManagerDeps } from "./workspace-manager.ts";

/**
 * For tests: the folders of ada and ben on a desktop's backend, or a server's, with real runners.
 * Every other machine is this one, with `hostHome` for a home folder.
 */
export async function trialManager(
  given: Partial<WorkspaceManagerDeps> & { readonly isServer?: boolean } = {},
) {
  // Resolved, so that paths reported by a runner match even where the temporary folder is reached
  // through a link.
  const machine = await realpath(trialFolder());
  const runnerDir = join(machine, "builds");
  const hostHome = join(machine, "host-home");
  await Promise.all([buildRunner(runnerDir), mkdir(hostHome)]);

  const database = openDatabase(":memory:");
  // Ada is an admin and ben is not, which gives tests both roles.
  database.exec(`INSERT INTO users (id, username, role, password_hash, created_at, updated_at)
    VALUES ('ada', 'ada', 'admin', '', 1, 1), ('ben', 'ben', 'user', '', 1, 1)`);
  const links = new DeviceLinks();
  const log: string[] = [];
  // Reaches this machine whatever the host is called; only HOME and the label set it apart.
  const shell = async (_userId: string, host: string): Promise<RemoteShell> => ({
    command: "sh",
    args: ["-c"],
    label: host,
    env: { HOME: hostHome },
  });
  // Taken out here because it is no dependency of the manager: it just decides whether there are a
  // local runner and a chat folder.
  const { isServer = false, ...deps } = given;
  const manager = new WorkspaceManager({
    database,
    env: { ...process.env, HOME: machine },
    runnerDir,
    runnerBinary: isServer ? null : hostRunnerBinary(runnerDir),
    scratchDir: join(machine, "scratch"),
    chatSandboxDir: isServer ? null : join(machine, "chats"),
    sandboxShell: null,
    devices: links,
    deviceSsh: async (_userId, _deviceId, host) => ({
      connection: { name: host, host, port: null, keyPath: null },
      answers: { trust: false },
    }),
    sshShell: shell,
    codespaceShell: shell,
    wakeCodespace: async () => {},
    codespaceWaking: () => {},
    // The given dependencies are spread after this, so they win over the defaults, even over those
    // that isServer chose.
    log: (line) => log.push(line),
    ...deps,
  });
  // The manager goes first, while its database is still open.
  onTestFinished(async () => {
    await manager.dispose();
    database.close();
  });
  return { manager, database, links, machine, hostHome, log };
}
