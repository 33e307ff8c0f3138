import {
  DeviceSshConnection,
  type SshAnswers,
  type SshProbe,
} from "@velmora/protocol/device-start";
import {
  type SshAnswer,
  type SshConnection,
  type SshConnectionInput,
  SshHost,
  type SshPrompt,
  type SshTestResult,
} from "@velmora/protocol/ssh";
import { messageOf } from "../../message-of.ts";
import type { SecretStore } from "../../secrets/secret-store.ts";
import { writeAskpass } from "./askpass.ts";
import { plainShell, throughShell } from "./connection-shell.ts";
import { probeSsh, type SshProgram } from "./probe-ssh.ts";
import { remoteRun } from "./remote-run.ts";
import type { RemoteShell } from "./remote-shell.ts";
import { type SavedPassword, signIn } from "./sign-in.ts";
import { SshError } from "./ssh-error.ts";
import { failureMessage } from "./ssh-failures.ts";

export interface SshAccessDeps extends SshProgram {
  /** Runs ssh on a computer that the person lends. */
  readonly device?: DeviceSsh;
  connections(userId: string): readonly SshConnection[];
  readonly secrets: Pick<SecretStore, "get" | "set" | "delete">;
  prompt(userId: string, prompt: SshPrompt): Promise<SshAnswer>;
}

export interface DeviceSsh {
  probe(
    userId: string,
    deviceId: string,
    connection: DeviceSshConnection,
    answers: SshAnswers,
  ): Promise<SshProbe>;
  /** Answers which system the host runs. */
  test(
    userId: string,
    deviceId: string,
    connection: DeviceSshConnection,
    answers: SshAnswers,
  ): Promise<string>;
}

/** How a person's linked computer gets through to a host. */
export interface SshOnDevice {
  readonly connection: DeviceSshConnection;
  readonly answers: SshAnswers;
}

export const sshSecretId = (userId: string, connectionId: string): string =>
  `ssh-user-${userId}-${connectionId}`;

const SYSTEM_COMMAND = "uname -sm";
/** ssh's own failures; others are the command's. */
const SSH_FAILED = 255;

/** Signs people in to their SSH hosts, and remembers until the backend ends how it went through. */
export class SshAccess {
  readonly #deps: SshAccessDeps;
  readonly #verified = new Map<string, RemoteShell>();
  readonly #verifiedOnDevice = new Map<string, SshOnDevice>();
  #script: Promise<string | null> | undefined;
  /** Counts what was forgotten: a sign-in that began before may rest on old details. */
  #forgotten = 0;

  constructor(deps: SshAccessDeps) {
    this.#deps = deps;
  }

  /** The way to a host; at first it may ask the person. Fails with an `SshError`. */
  shell(userId: string, host: string): Promise<RemoteShell> {
    return this.#once(this.#verified, [userId, host], async () =>
      this.#connect(userId, this.#connection(userId, host)),
    );
  }

  /** The same from a computer that the person lends. */
  onDevice(userId: string, deviceId: string, host: string): Promise<SshOnDevice> {
    return this.#once(this.#verifiedOnDevice, [userId, deviceId, host], async () =>
      this.#connectOnDevice(userId, deviceId, this.#connection(userId, host)),
    );
  }

  /** Never fails. */
  async test(
    userId: string,
    input: SshConnectionInput & { readonly id?: string | undefined },
    deviceId?: string,
  ): Promise<SshTestResult> {
    const connection = { ...input, id: input.id ?? "" };
    try {
      const system = await (deviceId === undefined
        ? this.#system(userId, connection)
        : this.#systemOnDevice(userId, deviceId, connection));
      return { ok: true, message: system ? `Connected: ${system}.` : "Connected." };
    } catch (error) {
      return { ok: false, message: messageOf(error) };
    }
  }

  /** Has the person's hosts signed in to anew, or this one. */
  forget(userId: string, host?: string): void {
    this.#forgotten++;
    for (const verified of [this.#verified, this.#verifiedOnDevice]) {
      for (const key of verified.keys()) {
        const isTheirs = key.startsWith(keyOf([userId, ""]));
        if (isTheirs && (host === undefined || key.endsWith(keyOf(["", host])))) {
          verified.delete(key);
        }
      }
    }
  }

  async #once<Way>(
    ways: Map<string, Way>,
    parts: string[],
    find: () => Promise<Way>,
  ): Promise<Way> {
    const key = keyOf(parts);
    const known = ways.get(key);
    if (known) return known;
    const forgotten = this.#forgotten;
    const way = await find();
    if (forgotten === this.#forgotten) ways.set(key, way);
    return way;
  }

  /** What the person saved for the host, or just the host. */
  #connection(userId: string, host: string): SshConnection {
    const saved = this.#deps.connections(userId).find((connection) => connection.host === host);
    if (saved) return saved;
    // Otherwise ssh would read a host that begins with a dash as an option.
    const { error } = SshHost.safeParse(host);
    if (error) throw new SshError(error.issues[0]?.message ?? `${host} is no SSH host.`);
    return { id: "", name: host, host, port: null, keyPath: null, folder: null };
  }

  async #connect(userId: string, connection: SshConnection): Promise<RemoteShell> {
    const { ssh, dir } = this.#deps;
    this.#script ??= writeAskpass(dir);
    const script = await this.#script;
    if (!script) return plainShell(ssh, connection);
    const answers = await this.#signIn(userId, connection, (given) =>
      probeSsh(this.#deps, script, connection, given),
    );
    return throughShell(ssh, dir, script, connection, answers);
  }

  async #connectOnDevice(
    userId: string,
    deviceId: string,
    connection: SshConnection,
  ): Promise<SshOnDevice> {
    const device = this.#device();
    const there = forDevice(connection);
    const answers = await this.#signIn(userId, connection, (given) =>
      device.probe(userId, deviceId, there, given),
    );
    return { connection: there, answers };
  }

  async #system(userId: string, connection: SshConnection): Promise<string> {
    const shell = await this.#connect(userId, connection);
    const { code, stdout, stderr } = await remoteRun(shell, SYSTEM_COMMAND);
    // Where ssh can't ask, this command is the first to show whether it gets through.
    if (code === null || code === SSH_FAILED) {
      throw new SshError(failureMessage(connection, stderr, code));
    }
    return stdout.trim();
  }

  async #systemOnDevice(
    userId: string,
    deviceId: string,
    connection: SshConnection,
  ): Promise<string> {
    const way = await this.#connectOnDevice(userId, deviceId, connection);
    const system = await this.#device().test(userId, deviceId, way.connection, way.answers);
    return system.trim();
  }

  #signIn(
    userId: string,
    connection: SshConnection,
    probe: (answers: SshAnswers) => Promise<SshProbe>,
  ): Promise<SshAnswers> {
    return signIn(connection, {
      probe,
      prompt: (prompt) => this.#deps.prompt(userId, prompt),
      saved: connection.id ? this.#savedPassword(userId, connection) : null,
    });
  }

  #savedPassword(userId: string, { id: connectionId, name }: SshConnection): SavedPassword {
    const { secrets } = this.#deps;
    const id = sshSecretId(userId, connectionId);
    return {
      get: () => secrets.get(id),
      set: (value) => secrets.set({ id, label: `SSH password (${name})`, kind: "token", value }),
      delete: () => secrets.delete(id),
    };
  }

  #device(): DeviceSsh {
    if (this.#deps.device) return this.#deps.device;
    throw new SshError("SSH connections need the desktop app.");
  }
}

const keyOf = (parts: readonly string[]) => parts.join("\0");

function forDevice({ name, host, port, keyPath }: SshConnection): DeviceSshConnection {
  const { data } = DeviceSshConnection.safeParse({ name, host, port, keyPath });
  if (data) return data;
  throw new SshError(`${name}'s key file must be a full path or start with ~/.`);
}
