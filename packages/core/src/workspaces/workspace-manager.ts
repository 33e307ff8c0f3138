import { homedir } from "node:os";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { type Clock, systemClock } from "../clock.ts";
import { pathOps } from "../fs/path-ops.ts";
import type { Database } from "../store/database.ts";
import { unlessAborted } from "../unless-aborted.ts";
import type { DeviceLinks } from "./devices/device-links.ts";
import { findRoot } from "./find-root.ts";
import { HostFolders } from "./host-folders.ts";
import type { LiveRunner } from "./live-runner.ts";
import { LiveRunners } from "./live-runners.ts";
import {
  type HostTarget,
  RunnerConnector,
  type RunnerConnectorDeps,
  type RunnerTarget,
} from "./runner-connector.ts";
import { ScratchFolders } from "./scratch-folders.ts";
import { SteadyWorkspace } from "./steady-workspace.ts";
import type { Workspace } from "./workspace.ts";
import { WorkspaceError } from "./workspace-error.ts";
import { WorkspaceRepo, type WorkspaceRow } from "./workspace-repo.ts";

/** A desktop app's link that has dropped is usually back soon. */
const DEVICE_BACK_MS = 20_000;
const DEVICE_CHECK_MS = 500;

export interface WorkspaceManagerDeps extends RunnerConnectorDeps {
  readonly database: Database;
  readonly devices: Pick<DeviceLinks, "online" | "open" | "start" | "request">;
  /** Where sessions without a folder get theirs on this machine. */
  readonly scratchDir: string;
  /** The same for chats; null on a server. */
  readonly chatSandboxDir: string | null;
  /** Told of each folder of this machine that a person adds. */
  readonly folderTrusted?: ((root: string) => void) | undefined;
  readonly clock?: Clock;
}

/**
 * Every account's folders, and the runners that serve those which are open. What can't be opened,
 * made or reached fails with a `WorkspaceError`, or with the `SshError` of the machine it lies on.
 */
export class WorkspaceManager {
  readonly #deps: WorkspaceManagerDeps;
  readonly #clock: Clock;
  readonly #folders: WorkspaceRepo;
  readonly #connector: RunnerConnector;
  readonly #hosts: HostFolders;
  readonly #scratch: ScratchFolders;
  readonly #runners: LiveRunners;
  /** What sessions hold, by folder; it outlives the folder's runners. */
  readonly #open = new Map<string, SteadyWorkspace>();

  constructor(deps: WorkspaceManagerDeps) {
    const { clock = systemClock } = deps;
    this.#deps = deps;
    this.#clock = clock;
    this.#folders = new WorkspaceRepo(deps.database, clock.now);
    this.#connector = new RunnerConnector(deps);
    this.#hosts = new HostFolders((target) => this.#connector.connect(target));
    this.#scratch = new ScratchFolders({
      ...deps,
      connector: this.#connector,
      hosts: this.#hosts,
      hasSandboxContainer: deps.sandboxShell !== null,
      now: clock.now,
    });
    this.#runners = new LiveRunners((folder) => this.#connector.connect(folder));
  }

  /** The most recently used first, with those that were made for single sessions. */
  async list(userId: string): Promise<WorkspaceSummary[]> {
    return this.#folders.list(userId).map((row) => this.#summary(row));
  }

  /** The linked computer that holds the folder or reaches it. */
  async deviceOf(userId: string, id: string): Promise<string | null> {
    return this.#folders.own(userId, id)?.deviceId ?? null;
  }

  /** The people's own folders on this machine. */
  localRoots(): string[] {
    return this.#folders.localRoots();
  }

  /** Opened again, it is the same object, whatever became of its runner in the meantime. */
  async open(userId: string, id: string): Promise<Workspace> {
    const row = this.#folders.own(userId, id);
    if (!row) throw gone();
    if (!this.#connector.reaches(row)) throw notConnected(row);
    this.#folders.used(id);
    const live = await this.#runners.running(row);
    live.used();

    // The person may have trusted or removed the folder while its runner started.
    const { trusted } = this.#folders.get(id) ?? {};
    if (trusted === undefined) throw gone();
    const workspace = this.#open.get(id) ?? this.#steady(row, live);
    workspace.take(live);
    workspace.trusted = trusted;
    return workspace;
  }

  /**
   * Adds a folder of this machine or, on a server, of the person's linked device. One that is known
   * stays as trusted as it was.
   */
  async addLocal(
    userId: string,
    path: string,
    deviceId: string | null = null,
    trusted = true,
  ): Promise<WorkspaceSummary> {
    const { folderTrusted, devices } = this.#deps;
    const isHere = this.#connector.hostsLocal;
    if (!isHere && (deviceId === null || !devices.online(userId, deviceId))) {
      throw new WorkspaceError(
        "This server does not run commands on its own machine. Open the desktop app to add a folder on your computer.",
      );
    }
    const target = await this.#rooted({
      userId,
      kind: "local",
      host: null,
      deviceId: isHere ? null : deviceId,
      root: path,
    });
    if (isHere) folderTrusted?.(target.root);
    const known = this.#folders.at(userId, target);
    if (!known) return this.#summary(this.#folders.add(userId, target, { trusted }));
    this.#folders.keep(known.id);
    return this.#summary({ ...known, scratch: false });
  }

  /** With a device, the host is reached from there. */
  async addSsh(
    userId: string,
    host: string,
    path: string,
    deviceId: string | null = null,
  ): Promise<WorkspaceSummary> {
    const target = this.#hostTarget(userId, host, deviceId);
    return this.#addRemote({ ...target, root: await this.#hosts.path(target, path) }, true);
  }

  /** Adds the checkout at `root`. Its own settings count only once the person trusts it. */
  async addCodespace(
    userId: string,
    name: string,
    root: string,
    trusted: boolean,
  ): Promise<WorkspaceSummary> {
    if (this.#deps.runnerDir === null) {
      throw new WorkspaceError("This app has no runner builds to put into a codespace.");
    }
    const target = { userId, kind: "codespace", host: name, deviceId: null, root } as const;
    return this.#addRemote(target, trusted);
  }

  async trust(userId: string, id: string): Promise<WorkspaceSummary> {
    const row = this.#folders.own(userId, id);
    if (!row) throw gone();
    return this.#trusted(row);
  }

  /** Takes the folder off the list; it stays on its disk. */
  async remove(userId: string, id: string): Promise<void> {
    if (!this.#folders.remove(userId, id)) return;
    this.#open.delete(id);
    await this.#runners.release(id);
  }

  /** The account is being deleted: ends what runs in its folders, and removes those made for it here. */
  async removeAllOf(userId: string): Promise<void> {
    await Promise.all(this.#folders.list(userId).map(({ id }) => this.remove(userId, id)));
    await this.#scratch.removeAllOf(userId);
  }

  /** The folders within one of an SSH host's, by default the home folder. */
  async browseRemote(
    userId: string,
    host: string,
    path: string | null = null,
    deviceId: string | null = null,
  ): Promise<{ readonly path: string; readonly home: string; readonly dirs: string[] }> {
    return this.#hosts.list(this.#hostTarget(userId, host, deviceId), path ?? "");
  }

  /** Answers the new folder's path. */
  async createRemoteFolder(
    userId: string,
    host: string,
    parent: string,
    name: string,
    deviceId: string | null = null,
  ): Promise<string> {
    return this.#hosts.make(this.#hostTarget(userId, host, deviceId), parent, name);
  }

  /** Opens a path on the machine that holds the person's folder of this id, and keeps it in their list. */
  async openFrom(userId: string, id: string, path: string): Promise<Workspace> {
    const { kind, host, deviceId, root } = this.#leaving(userId, id);
    if (kind === "codespace") {
      throw new WorkspaceError(
        "A codespace is one repository. Open another one from the folder menu (Cloud › Open a repository…).",
      );
    }
    if (deviceId !== null && host === null) {
      throw new WorkspaceError(
        "This folder is on another computer; open folders there in that computer's desktop app.",
      );
    }
    const added =
      host === null
        ? await this.addLocal(userId, pathOps().absolute(fromHome(path), root))
        : await this.#openOnHost(this.#hostTarget(userId, host, deviceId), root, path);
    return this.open(userId, added.id);
  }

  /** Both folders, if a session may move from one to the other. */
  async moveTarget(
    userId: string,
    fromId: string,
    toId: string,
  ): Promise<{ readonly from: WorkspaceSummary; readonly to: WorkspaceSummary }> {
    const from = this.#leaving(userId, fromId);
    const to = this.#folders.own(userId, toId);
    if (!to) throw new WorkspaceError("That folder is no longer in your list.");
    if ([from.kind, to.kind].includes("codespace")) {
      throw new WorkspaceError(
        "A codespace is one repository. Start a new session for another one.",
      );
    }
    if (to.scratch) throw new WorkspaceError("That folder belongs to another session.");
    if (from.kind !== to.kind || from.host !== to.host || from.deviceId !== to.deviceId) {
      throw new WorkspaceError(
        "That folder is on another computer. A session moves between folders on the same computer.",
      );
    }
    if (!this.#connector.reaches(to)) throw notConnected(to);
    return { from: this.#summary(from), to: this.#summary(to) };
  }

  /** Whether chats that need a folder can get one of their own. */
  get chatSandboxes(): boolean {
    return this.#scratch.makesSandboxes;
  }

  async addChatSandbox(userId: string): Promise<WorkspaceSummary> {
    const folder = await this.#scratch.forChat(userId);
    const row = this.#folders.add(userId, folder, { scratch: true, sandbox: true });
    return this.#summary(row);
  }

  /** Makes an empty folder for one conversation: here, on a lent device or on an SSH host. */
  async addScratch(
    userId: string,
    {
      sshHost,
      deviceId = null,
    }: { readonly sshHost?: string | undefined; readonly deviceId?: string | null | undefined },
  ): Promise<WorkspaceSummary> {
    const folder = await this.#makeScratch(userId, sshHost, deviceId);
    return this.#summary(this.#folders.add(userId, folder, { scratch: true }));
  }

  /** Forgets those of the scratch folders that nothing uses any more; tells whether there were any. */
  async forgetScratch(userId: string, ids: readonly string[]): Promise<boolean> {
    const unused = [...new Set(ids)].filter(
      (id) => this.#folders.own(userId, id)?.scratch && !this.#folders.isUsed(id),
    );
    await Promise.all(unused.map((id) => this.remove(userId, id)));
    return unused.length > 0;
  }

  async dispose(): Promise<void> {
    await this.#connector.dispose();
  }

  #makeScratch(userId: string, host: string | undefined, deviceId: string | null) {
    if (host !== undefined) return this.#scratch.onHost(this.#hostTarget(userId, host, deviceId));
    if (deviceId !== null) return this.#scratch.onDevice(userId, deviceId);
    return this.#scratch.onThisMachine(userId);
  }

  async #openOnHost(target: HostTarget, from: string, typed: string): Promise<WorkspaceSummary> {
    const path = await this.#hosts.path(target, typed);
    return this.#addRemote({ ...target, root: pathOps("posix").absolute(path, from) }, true);
  }

  async #addRemote(wanted: RunnerTarget, trusted: boolean): Promise<WorkspaceSummary> {
    const target = await this.#rooted(wanted);
    const known = this.#folders.at(target.userId, target);
    if (!known) return this.#summary(this.#folders.add(target.userId, target, { trusted }));
    return trusted ? this.#trusted(known) : this.#summary(known);
  }

  async #rooted(target: RunnerTarget): Promise<RunnerTarget> {
    const connect = (wanted: RunnerTarget) => this.#connector.connect(wanted);
    return { ...target, root: await findRoot(target, connect) };
  }

  #hostTarget(userId: string, host: string, deviceId: string | null): HostTarget {
    // Anything else could be read as an option of `ssh`.
    if (!/^(?!-)[\w.@:+-]+$/.test(host)) {
      throw new WorkspaceError("Use a host from ~/.ssh/config or user@host.");
    }
    const canReach = deviceId !== null || this.#connector.hostsLocal;
    if (!canReach) throw new WorkspaceError("SSH workspaces need the desktop app.");
    return { userId, kind: "ssh", host, deviceId, root: "/" };
  }

  #trusted(row: WorkspaceRow): WorkspaceSummary {
    if (!row.trusted) this.#folders.trust(row.id);
    const open = this.#open.get(row.id);
    if (open) open.trusted = true;
    return this.#summary({ ...row, trusted: true });
  }

  #leaving(userId: string, id: string): WorkspaceRow {
    const row = this.#folders.own(userId, id);
    if (!row) throw new WorkspaceError("This session has no folder to move from.");
    return row;
  }

  #steady(row: WorkspaceRow, live: LiveRunner): SteadyWorkspace {
    const sandbox = row.sandbox ? { confined: this.#connector.confines(row) } : null;
    const workspace = new SteadyWorkspace(row, live, sandbox, (signal) =>
      this.#serving(row.id, signal),
    );
    this.#open.set(row.id, workspace);
    return workspace;
  }

  /** The runner that serves the folder now; a new one if it has none. */
  async #serving(id: string, signal?: AbortSignal): Promise<LiveRunner> {
    const row = await this.#reachable(id, signal);
    return unlessAborted(this.#runners.running(row), signal);
  }

  async #reachable(id: string, signal?: AbortSignal): Promise<WorkspaceRow> {
    const { now, sleep } = this.#clock;
    const until = now() + DEVICE_BACK_MS;
    for (;;) {
      signal?.throwIfAborted();
      const row = this.#folders.get(id);
      if (!row) throw gone();
      if (row.deviceId === null || this.#connector.reaches(row)) return row;
      if (now() >= until) throw notConnected(row);
      await sleep(DEVICE_CHECK_MS, signal);
    }
  }

  #summary(row: WorkspaceRow): WorkspaceSummary {
    const { id, kind, name, root, host, deviceId, scratch, trusted, lastUsedAt } = row;
    const available = this.#connector.reaches(row);
    return { id, kind, name, root, host, deviceId, available, scratch, trusted, lastUsedAt };
  }
}

const gone = () => new WorkspaceError("This workspace no longer exists.");

const notConnected = ({ name }: WorkspaceRow) =>
  new WorkspaceError(`${name} is on a device that isn't connected.`);

const fromHome = (path: string) => (/^~([/\\]|$)/.test(path) ? homedir() + path.slice(1) : path);
