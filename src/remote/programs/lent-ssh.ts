/*
 * Uses this computer's ssh for the server in three ways: probing a host, asking for its system and
 * starting a runner there. All three check first that the host is lent, and they share one askpass
 * script. Preparing a host for runners is done once per host, port and key path. The promise of it
 * is kept, so starts at the same time wait for the same work, until a failure or an early exit
 * drops it.
 */
import type { LineChannel } from "@velmora/core/workspaces/line-channel";
import { writeAskpass } from "@velmora/core/workspaces/ssh/askpass";
import { bootstrapRunner, type RemoteRunner } from "@velmora/core/workspaces/ssh/bootstrap-runner";
import { throughShell } from "@velmora/core/workspaces/ssh/connection-shell";
import { probeSsh } from "@velmora/core/workspaces/ssh/probe-ssh";
import { remoteRun } from "@velmora/core/workspaces/ssh/remote-run";
import { remoteRunnerChannel } from "@velmora/core/workspaces/ssh/remote-runner-channel";
import type { RemoteShell } from "@velmora/core/workspaces/ssh/remote-shell";
import type { DeviceLending } from "@velmora/protocol/device-lending";
import type {
  DeviceSshConnection,
  DeviceStart,
  SshAnswers,
  SshProbe,
} from "@velmora/protocol/device-start";
import { Refusal } from "../refusal.ts";

/** A runner that ends sooner may be broken, or gone from the host. */
const EARLY_EXIT_MS = 10_000;

export interface LentSshDeps {
  readonly deviceName: string;
  readonly lending: () => Promise<DeviceLending>;
  readonly ssh: string;
  /** For the askpass script and what it writes. */
  readonly sshDir: string;
  /** The runner builds; null when this computer has none to put on a host. */
  readonly runnerDir: string | null;
  /**
   * In milliseconds, as it is compared with `EARLY_EXIT_MS`.
   */
  readonly now: () => number;
}

type SshStart = Extract<DeviceStart, { kind: "ssh" }>;

/** Reaches SSH hosts for the server with this computer's own ssh: those that the person lends it. */
export class LentSsh {
  readonly #deps: LentSshDeps;
  /** What was made ready on each host, or is being made. */
  readonly #runners = new Map<string, Promise<RemoteRunner>>();
  #script: Promise<string | null> | undefined;

  constructor(deps: LentSshDeps) {
    this.#deps = deps;
  }

  async probe(connection: DeviceSshConnection, answers: SshAnswers): Promise<SshProbe> {
    await this.#assertLent(connection);
    const { ssh, sshDir: dir } = this.#deps;
    return probeSsh({ ssh, dir }, await this.#askpass(), connection, answers);
  }

  /** Which system the host runs; empty when it doesn't tell. */
  async test(connection: DeviceSshConnection, answers: SshAnswers): Promise<string> {
    // Comes before `#shell`, so nothing is set up for a host that isn't lent.
    await this.#assertLent(connection);
    const { stdout } = await remoteRun(await this.#shell(connection, answers), "uname -sm");
    return stdout;
  }

  async runner(
    { connection, answers, root, env }: SshStart,
    log: (line: string) => void,
  ): Promise<LineChannel> {
    await this.#assertLent(connection);
    const { deviceName, runnerDir, now } = this.#deps;
    if (!runnerDir) {
      const message = `${deviceName} has no runner builds to put on SSH hosts.`;
      throw new Refusal("unsupported", message);
    }
    const shell = await this.#shell(connection, answers);
    const { host, port, keyPath } = connection;
    // An array in JSON keeps the parts apart, and an undefined port or key path becomes null. The
    // answers aren't part of the key, so a start with other answers shares the same preparation.
    const key = JSON.stringify([host, port, keyPath]);
    // No `await` stands between this lookup and the `set` below; with one, two starts could both
    // find nothing and prepare the host twice.
    const ready = this.#runners.get(key) ?? bootstrapRunner(shell, runnerDir);
    this.#runners.set(key, ready);
    const forget = () => {
      // A later start may have put a new promise under this key, which an older runner's end must
      // not remove.
      if (this.#runners.get(key) === ready) this.#runners.delete(key);
    };
    // Lets the next start try again after a failure. The caller still gets the error from the
    // `await` below.
    ready.catch(forget);
    const runner = await ready;

    // Of the variables in `env`, just this one goes to the host, and only when it is set.
    const { GIT_CEILING_DIRECTORIES: ceiling } = env;
    const channel = remoteRunnerChannel(shell, runner, [root], {
      onLog: log,
      ...(ceiling !== undefined && { env: { GIT_CEILING_DIRECTORIES: ceiling } }),
    });
    const startedAt = now();
    void channel.closed.then(() => {
      // A runner started at 5,000 that closes at 14,999 ran for 9,999 ms, so the host is prepared
      // anew next time; closing at 15,000 keeps it.
      if (now() - startedAt < EARLY_EXIT_MS) forget();
    });
    return channel;
  }

  async isLent({ host }: DeviceSshConnection): Promise<boolean> {
    const { ssh } = await this.#deps.lending();
    return ssh.includes(host);
  }

  async #assertLent(connection: DeviceSshConnection): Promise<void> {
    if (await this.isLent(connection)) return;
    const { host } = connection;
    const { deviceName } = this.#deps;
    const message = `${host} isn't an SSH host you use from ${deviceName}: choose it in the desktop app there first.`;
    throw new Refusal("refused", message);
  }

  async #shell(connection: DeviceSshConnection, answers: SshAnswers): Promise<RemoteShell> {
    const { ssh, sshDir } = this.#deps;
    return throughShell(ssh, sshDir, await this.#askpass(), connection, answers);
  }

  #askpass(): Promise<string | null> {
    // Stores the promise rather than its result, so callers at the same time share one script.
    this.#script ??= writeAskpass(this.#deps.sshDir);
    return this.#script;
  }
}
