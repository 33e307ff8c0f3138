/*
 * Forks a connection program and plays the other end of its message channel: what the program says
 * is parsed and recorded, and its requests are answered over the same channel. A host is handed
 * out once the program has spoken for the first time. After that, each window gets a port of its
 * own with a checking RPC client on top, until the process is shut down or killed.
 */
import { type ChildProcess, fork } from "node:child_process";
import { type Channel, channelOver } from "@velmora/protocol/channel";
import { processLine } from "@velmora/protocol/channel-lines";
import { FromConnection, type ToConnection } from "@velmora/protocol/connection-messages";
import type { DeviceInfo } from "@velmora/protocol/device-link";
import { channelTransport } from "@velmora/protocol/rpc/channel-transport";
import { type AppContract, contract } from "@velmora/protocol/rpc/contract";
import type { RpcClientInterface } from "@velmora/protocol/rpc/rpc-client";
import type { ShellRequest } from "@velmora/protocol/shell-messages";
import { checkedClient } from "./checked-client.ts";
import { exitCode } from "./exit-code.ts";

export interface ConnectionHostOptions {
  /** The connection process's own file. */
  readonly program: URL;
  readonly serverUrl: string;
  readonly device: DeviceInfo;
  readonly env: Readonly<Record<string, string>>;
  /** Answers for the computer and the browser. */
  readonly answer?: (request: ShellRequest) => unknown;
}

/** Plays the desktop shell for the process that connects it to a server. */
export class ConnectionHost {
  /** Everything that the process said, in order. */
  readonly heard: FromConnection[] = [];
  readonly #process: ChildProcess;
  readonly #channel: Channel;

  private constructor({ program, serverUrl, device, env, answer }: ConnectionHostOptions) {
    // Advanced serialization carries arrays of bytes as they are, where the default JSON would
    // turn them into plain objects. Entries of env win over inherited ones of the same name.
    this.#process = fork(program, [serverUrl, JSON.stringify(device)], {
      serialization: "advanced",
      env: { ...process.env, ...env },
    });
    this.#channel = channelOver(processLine(this.#process));
    this.#channel.onMessage((received) => {
      const message = FromConnection.parse(received);
      this.heard.push(message);
      if (message.kind !== "req") return;
      // Without an answer function, or when it gives null or undefined, the program is told false,
      // so value is still a JSON string. The result isn't awaited, so it has to be a plain value.
      const value = JSON.stringify(answer?.(message) ?? false);
      this.tell({ kind: "res", id: message.id, ok: true, value });
    });
  }

  static async start(options: ConnectionHostOptions): Promise<ConnectionHost> {
    const host = new ConnectionHost(options);
    const { promise: ready, resolve, reject } = Promise.withResolvers<void>();
    // A program that dies before its first message makes the start fail instead of hang. Once the
    // promise has resolved, a later exit changes nothing here.
    host.#process.once("exit", (code) => reject(new Error(`It ended with ${code} at its start`)));
    // Whatever the first message is, it counts as the sign that the program is ready.
    host.#channel.onMessage(() => resolve());
    await ready;
    return host;
  }

  /** Opens a window, which calls the server and checks every answer and event. */
  connect(token?: string): RpcClientInterface<AppContract> & { readonly closed: Promise<void> } {
    const port = this.#channel.postWithPort({ kind: "connect", token } satisfies ToConnection);
    const closed = new Promise<void>((resolve) => port.onClose(resolve));
    return Object.assign(checkedClient(contract, channelTransport(port)), { closed });
  }

  tell(message: ToConnection): void {
    this.#channel.post(message);
  }

  /** Ends the process in order; answers its exit code. */
  async shutDown(): Promise<number | null> {
    this.tell({ kind: "shutdown" });
    return exitCode(this.#process);
  }

  async kill(): Promise<void> {
    this.#process.kill("SIGKILL");
    // Waits for the real end, because kill only sends the signal.
    await exitCode(this.#process);
  }
}
