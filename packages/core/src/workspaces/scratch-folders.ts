/*
 * Makes a new empty folder for a session or a chat and answers the target with which a runner can
 * be started there. On this machine the folder is made directly; a device is sent a request, and
 * on a host or in the sandbox container a runner makes it. On this machine and on hosts the path
 * runs through a folder named by the user's id, which is what lets `removeAllOf` clear an
 * account's local folders in one go. Failures to reach the other side become a `WorkspaceError`
 * with the original error as its cause.
 */
import { mkdir, realpath, rm } from "node:fs/promises";
import { join, posix } from "node:path";
import { z } from "zod";
import { messageOf } from "../message-of.ts";
import { DeviceLinkError } from "./device-link-error.ts";
import type { DeviceLinks } from "./devices/device-links.ts";
import type { HostFolders } from "./host-folders.ts";
import type { HostTarget, RunnerConnector, RunnerTarget } from "./runner-connector.ts";
import { SandboxAccountError } from "./sandbox/sandbox-accounts.ts";
import { SANDBOX_HOST, sandboxChats } from "./sandbox/sandbox-shell.ts";
import { scratchName } from "./scratch-name.ts";
import { WorkspaceError } from "./workspace-error.ts";

export interface ScratchFoldersDeps {
  readonly connector: Pick<RunnerConnector, "connect" | "remoteRunner" | "hostsLocal">;
  readonly hosts: Pick<HostFolders, "runner">;
  readonly devices: Pick<DeviceLinks, "request">;
  readonly now: () => number;
  /** On this machine; people have a folder each in them. */
  readonly scratchDir: string;
  /**
   * Null where chats get no folder on this machine; `forChat` then works only with the container.
   */
  readonly chatSandboxDir: string | null;
  /** Whether this server runs the commands of chats in a container. */
  readonly hasSandboxContainer: boolean;
  /**
   * Needed only for the container, which gets its runner from these builds.
   */
  readonly runnerDir: string | null;
}

/**
 * The answer comes from another machine, so its shape is checked before the path is used.
 */
const CreatedFolder = z.object({ root: z.string().min(1) });

/** Makes the empty folders in which sessions without a folder of their own work. */
export class ScratchFolders {
  readonly #deps: ScratchFoldersDeps;

  constructor(deps: ScratchFoldersDeps) {
    this.#deps = deps;
  }

  /**
   * Has to agree with `forChat`, which throws where this is false.
   */
  get makesSandboxes(): boolean {
    const { hasSandboxContainer, connector, chatSandboxDir } = this.#deps;
    return hasSandboxContainer || (connector.hostsLocal && chatSandboxDir !== null);
  }

  async onThisMachine(userId: string): Promise<RunnerTarget> {
    const { connector, scratchDir } = this.#deps;
    if (!connector.hostsLocal) {
      throw new WorkspaceError(
        "Sessions without a folder need the desktop app running on this computer.",
      );
    }
    return here(userId, await makeHere(scratchDir, userId, this.#name("scratch")));
  }

  async onDevice(userId: string, deviceId: string): Promise<RunnerTarget> {
    const name = this.#name("scratch");
    const request = { op: "scratch.create", user: userId, name } as const;
    try {
      const made = await this.#deps.devices.request(userId, deviceId, request);
      const { root } = CreatedFolder.parse(made);
      return { ...here(userId, root), deviceId };
    } catch (error) {
      // Only failures of the link are reworded; an answer of the wrong shape is thrown on as it
      // is.
      if (!(error instanceof DeviceLinkError)) throw error;
      throw new WorkspaceError(error.message, { cause: error });
    }
  }

  async onHost(target: HostTarget): Promise<RunnerTarget> {
    const { userId, host } = target;
    const runner = await this.#deps.hosts.runner(target).catch((error: unknown) => {
      throw new WorkspaceError(`Can't reach ${host}: ${messageOf(error)}`, { cause: error });
    });
    // The path is for the host, so it is joined with `posix` whatever system this code runs on.
    // For the home `/home/ada` and the user `u1` it is `/home/ada/.velmora/scratch-workspaces/u1`.
    const folder = posix.join(runner.info.home, ".velmora/scratch-workspaces", userId);
    const root = posix.join(folder, this.#name("scratch"));
    await runner.call("fs.mkdir", { path: root, recursive: true });
    return { ...target, root };
  }

  /**
   * The container comes first: where there is one, `chatSandboxDir` isn't looked at.
   */
  async forChat(userId: string): Promise<RunnerTarget> {
    const { hasSandboxContainer, chatSandboxDir, connector } = this.#deps;
    if (hasSandboxContainer) return this.#inContainer(userId);
    if (!connector.hostsLocal || chatSandboxDir === null) {
      throw new WorkspaceError("Chats here have no sandbox.");
    }
    return here(userId, await makeHere(chatSandboxDir, userId, this.#name("chat")));
  }

  async #inContainer(userId: string): Promise<RunnerTarget> {
    const { connector, runnerDir } = this.#deps;
    if (runnerDir === null) {
      throw new WorkspaceError("This server has no runner builds for its sandbox.");
    }
    const container = { userId, kind: "ssh", host: SANDBOX_HOST, deviceId: null } as const;
    // The home tells which folder layout the container has, so it is needed before a starting
    // folder can be chosen. The root "/" is only a filler, as finding the runner doesn't use it.
    const { home } = await connector
      .remoteRunner({ ...container, root: "/" })
      .catch((error: unknown) => {
        throw unreachable(error);
      });
    const { dir, from } = sandboxChats(userId, home);
    const runner = await connector
      .connect({ ...container, root: from, sandbox: true })
      .catch((error: unknown) => {
        // The two are equal only when the runner starts in the account's own folder, which the
        // container must have made already. Otherwise it starts in the home, and the hint about
        // the volume would mislead.
        throw unreachable(error, from === dir ? VOLUME_HINT : "");
      });
    try {
      const root = posix.join(dir, this.#name("chat"));
      await runner.call("fs.mkdir", { path: root, recursive: true });
      return { ...container, root };
    } finally {
      // This runner served only to make the folder, and its root may be a folder above the chat's.
      // It ends even if `fs.mkdir` failed.
      await runner.shutdown();
    }
  }

  /** Removes what was made for an account that is gone, on this machine. */
  async removeAllOf(userId: string): Promise<void> {
    const { scratchDir, chatSandboxDir } = this.#deps;
    for (const folder of [scratchDir, chatSandboxDir]) {
      // The id becomes part of a path that is deleted with all its contents. An empty id would
      // name the base folder itself and ".." the one above, so neither may pass.
      if (folder === null || !/^[\w-]+$/.test(userId)) continue;
      // With `force` an account that never had a folder here is no error.
      await rm(join(folder, userId), { recursive: true, force: true, maxRetries: 5 });
    }
  }

  #name(kind: "scratch" | "chat"): string {
    return scratchName(kind, new Date(this.#deps.now()));
  }
}

const VOLUME_HINT =
  " (The sandbox makes each account’s folder from what the server tells it through the sandbox-keys volume: both containers must mount it. See docker compose logs sandbox.)";

/**
 * An account error already is a full sentence for people, so it gets neither the prefix nor the
 * hint.
 */
function unreachable(error: unknown, hint = ""): WorkspaceError {
  const reason = messageOf(error);
  const message =
    error instanceof SandboxAccountError
      ? reason
      : `The sandbox can't be reached: ${reason}${hint}`;
  return new WorkspaceError(message, { cause: error });
}

function here(userId: string, root: string): RunnerTarget {
  return { userId, kind: "local", host: null, deviceId: null, root };
}

/** Nobody else on this machine may look into it. */
async function makeHere(folder: string, userId: string, name: string): Promise<string> {
  const own = join(folder, userId);
  // `recursive` accepts the person's folder if it exists already; the mode applies only to folders
  // made now.
  await mkdir(own, { recursive: true, mode: 0o700 });
  const root = join(own, name);
  // Not `recursive`, so a name that is taken fails with EEXIST instead of giving two sessions one
  // folder.
  await mkdir(root, { mode: 0o700 });
  // The macOS sandbox compares real paths, so a root that leads through a symbolic link wouldn't
  // match its own rule.
  return realpath(root);
}
