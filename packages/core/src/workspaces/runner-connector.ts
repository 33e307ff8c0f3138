import { homedir } from "node:os";
import { dirname, posix } from "node:path";
import type { DeviceSshConnection, SshAnswers } from "@velmora/protocol/device-start";
import { DeviceLinkError } from "./device-link-error.ts";
import type { DeviceLinks } from "./devices/device-links.ts";
import type { LineChannel } from "./line-channel.ts";
import { RunnerClient, spawnRunner } from "./runner-client.ts";
import { sandboxWrap } from "./sandbox/macos-sandbox.ts";
import { SandboxAccountError } from "./sandbox/sandbox-accounts.ts";
import { SANDBOX_HOST, sandboxHint } from "./sandbox/sandbox-shell.ts";
import { bootstrapRunner, type RemoteRunner } from "./ssh/bootstrap-runner.ts";
import { remoteRunnerChannel } from "./ssh/remote-runner-channel.ts";
import type { RemoteShell } from "./ssh/remote-shell.ts";
import { SshError } from "./ssh/ssh-error.ts";
import { WorkspaceError } from "./workspace-error.ts";
import { type FolderPlace, folderName, type WorkspaceRow } from "./workspace-repo.ts";

/** A folder that a runner is to serve. It needn't be one of the person's. */
export interface RunnerTarget
  extends FolderPlace,
    Partial<Pick<WorkspaceRow, "id" | "scratch" | "sandbox">> {
  readonly userId: string;
}

export interface RunnerConnectorDeps {
  /** This machine's runner build; null where no folder of this machine may be opened. */
  readonly runnerBinary: string | null;
  /** The builds for other machines. */
  readonly runnerDir: string | null;
  readonly env: NodeJS.ProcessEnv;
  readonly devices: Pick<DeviceLinks, "online" | "open" | "start">;
  /** How a device reaches an SSH host with its own `ssh`. */
  readonly deviceSsh: (
    userId: string,
    deviceId: string,
    host: string,
  ) => Promise<{ readonly connection: DeviceSshConnection; readonly answers: SshAnswers }>;
  readonly sshShell: (userId: string, host: string) => Promise<RemoteShell>;
  /** The way into the container that runs the commands of chats. */
  readonly sandboxShell: ((userId: string) => Promise<RemoteShell>) | null;
  readonly codespaceShell: (userId: string, name: string) => Promise<RemoteShell>;
  /** Settles when the codespace runs; calls back when it has to be started for that. */
  readonly wakeCodespace: (userId: string, name: string, onWaking: () => void) => Promise<unknown>;
  readonly codespaceWaking: (workspaceId: string, waking: boolean) => void;
  readonly log: (line: string) => void;
}

/** One on another machine, which this backend reaches by itself. */
export interface HostTarget extends RunnerTarget {
  readonly host: string;
}

interface Link {
  readonly channel: LineChannel;
  client: RunnerClient | null;
}

/** Starts runners wherever people's folders lie, and ends them all with the backend. */
export class RunnerConnector {
  readonly #deps: RunnerConnectorDeps;
  /** Where the runner stands on each machine that it was put on. */
  readonly #remoteRunners = new Map<string, Promise<RemoteRunner>>();
  readonly #links = new Set<Link>();
  #isDisposed = false;

  constructor(deps: RunnerConnectorDeps) {
    this.#deps = deps;
  }

  get hostsLocal(): boolean {
    return this.#deps.runnerBinary !== null;
  }

  /** Whether the folder's machine can be reached, as far as that is known without trying. */
  reaches({ userId, kind, deviceId, host, sandbox }: RunnerTarget): boolean {
    const { devices, runnerDir, sandboxShell } = this.#deps;
    if (deviceId !== null) return devices.online(userId, deviceId);
    if (kind === "codespace") return runnerDir !== null;
    if (sandbox && host === SANDBOX_HOST) return sandboxShell !== null;
    return this.hostsLocal;
  }

  /** Whether the folder's machine itself keeps commands to the folder. */
  confines({ host, root }: RunnerTarget): boolean {
    return host === SANDBOX_HOST || sandboxWrap(root, homedir()) !== null;
  }

  /** The runner's one root is the target's. */
  async connect(target: RunnerTarget): Promise<RunnerClient> {
    const { deviceId, host } = target;
    if (deviceId !== null) return this.#serve(await this.#onDevice(target, deviceId));
    if (host === null) return this.#serve(this.#onThisMachine(target));
    return this.#onHost({ ...target, host });
  }

  /** Where the runner stands on the target's host; it is put there if need be. */
  remoteRunner(target: HostTarget): Promise<RemoteRunner> {
    const key = remoteKey(target);
    const known = this.#remoteRunners.get(key);
    if (known) return known;
    const found = this.#findRunner(target);
    this.#remoteRunners.set(key, found);
    found.catch(() => this.#forget(key, found));
    return found;
  }

  /** Ends every runner, also those that are only just starting, and starts no other. */
  async dispose(): Promise<void> {
    this.#isDisposed = true;
    const ends = Array.from(this.#links, ({ channel, client }) => {
      if (client) return client.shutdown();
      channel.kill();
      return channel.closed;
    });
    await Promise.all(ends);
  }

  async #serve(channel: LineChannel): Promise<RunnerClient> {
    const link: Link = { channel, client: null };
    this.#links.add(link);
    channel.closed.then(() => this.#links.delete(link));
    if (this.#isDisposed) channel.kill();
    link.client = await RunnerClient.connect(channel);
    return link.client;
  }

  #onThisMachine({ root, scratch, sandbox }: RunnerTarget): LineChannel {
    const { runnerBinary, env } = this.#deps;
    if (runnerBinary === null) {
      throw new WorkspaceError("Folders on this computer need the desktop app running there.");
    }
    return spawnRunner({
      binaryPath: runnerBinary,
      roots: [root],
      env: scratch ? { ...env, ...gitCeiling(dirname(root)) } : env,
      onLog: this.#logOf(root),
      wrap: (sandbox && sandboxWrap(root, homedir())) || undefined,
    });
  }

  async #onDevice(
    { userId, host, root, scratch }: RunnerTarget,
    deviceId: string,
  ): Promise<LineChannel> {
    const { devices, deviceSsh } = this.#deps;
    try {
      if (host === null) return await devices.open(userId, deviceId, root);
      const { connection, answers } = await deviceSsh(userId, deviceId, host);
      const env = scratch ? gitCeiling(posix.dirname(root)) : {};
      const service = { kind: "ssh", connection, answers, root, env } as const;
      return await devices.start(userId, deviceId, service, { onLog: this.#logOf(root) });
    } catch (error) {
      if (error instanceof DeviceLinkError) {
        throw new WorkspaceError(error.message, { cause: error });
      }
      throw error;
    }
  }

  async #onHost(target: HostTarget): Promise<RunnerClient> {
    const { kind, root, scratch } = target;
    if (kind === "codespace") await this.#wake(target);
    const found = this.remoteRunner(target);
    try {
      const runner = await found;
      // Only now: the person may just have answered what `ssh` asked, and needn't do so twice.
      const shell = await this.#shell(target);
      const env = scratch ? gitCeiling(posix.dirname(root)) : {};
      const options = { env, onLog: this.#logOf(root) };
      return await this.#serve(remoteRunnerChannel(shell, runner, [root], options));
    } catch (error) {
      // The host may have lost its runner: the next time it is looked for again.
      this.#forget(remoteKey(target), found);
      throw error;
    }
  }

  async #findRunner(target: HostTarget): Promise<RemoteRunner> {
    const { runnerDir } = this.#deps;
    if (runnerDir === null) throw new WorkspaceError("SSH workspaces need the desktop app.");
    try {
      return await bootstrapRunner(await this.#shell(target), runnerDir);
    } catch (error) {
      const isRefusal = error instanceof SshError && !(error instanceof SandboxAccountError);
      if (target.host !== SANDBOX_HOST || !isRefusal) throw error;
      throw new SshError(sandboxHint(error.message), { cause: error });
    }
  }

  #shell({ userId, kind, host }: HostTarget): Promise<RemoteShell> {
    const { codespaceShell, sandboxShell, sshShell } = this.#deps;
    if (kind === "codespace") return codespaceShell(userId, host);
    if (host === SANDBOX_HOST && sandboxShell) return sandboxShell(userId);
    return sshShell(userId, host);
  }

  async #wake({ id, userId, host }: HostTarget): Promise<void> {
    const { wakeCodespace, codespaceWaking } = this.#deps;
    let isWaking = false;
    const tell = (waking: boolean) => {
      isWaking = waking;
      if (id !== undefined) codespaceWaking(id, waking);
    };
    try {
      await wakeCodespace(userId, host, () => tell(true));
    } finally {
      if (isWaking) tell(false);
    }
  }

  #forget(key: string, found: Promise<RemoteRunner>): void {
    if (this.#remoteRunners.get(key) === found) this.#remoteRunners.delete(key);
  }

  #logOf(root: string) {
    const name = folderName(root);
    return (line: string) => this.#deps.log(`runner ${name}: ${line}`);
  }
}

/** People may reach a host as different users of it, or another machine by the same name. */
const remoteKey = ({ kind, host, userId }: HostTarget) => `${kind} ${host} ${userId}`;

/** Keeps git from looking above a scratch folder: a repository around it isn't the session's. */
const gitCeiling = (folder: string) => ({ GIT_CEILING_DIRECTORIES: folder });
