import { type ChildProcess, fork } from "node:child_process";
import { type Channel, channelOver } from "@velmora/protocol/channel";
import { processLine } from "@velmora/protocol/channel-lines";
import { channelTransport } from "@velmora/protocol/rpc/channel-transport";
import { type AppContract, contract } from "@velmora/protocol/rpc/contract";
import type { RpcClientInterface } from "@velmora/protocol/rpc/rpc-client";
import { FromBackend, type FromShell, type ShellRequest } from "@velmora/protocol/shell-messages";
import { checkedClient } from "./checked-client.ts";
import { exitCode } from "./exit-code.ts";

export interface BackendHostOptions {
  /** The backend process's own file. */
  readonly program: URL;
  /** Keeps the configuration and the data; a next start in the same folder finds them. */
  readonly folder: string;
  readonly env?: Readonly<Record<string, string>>;
  /** Answers for the computer and the browser; by default neither can be used. */
  readonly answer?: (request: ShellRequest) => unknown;
}

/** Plays the desktop shell for a backend process: it answers its requests and opens its windows. */
export class BackendHost {
  /** Everything that the process said, in order. */
  readonly heard: FromBackend[] = [];
  readonly #process: ChildProcess;
  readonly #channel: Channel;
  readonly #answer: (request: ShellRequest) => unknown;
  readonly #blobs = new Map<number, (answer: FromBackend) => void>();
  readonly #ready = Promise.withResolvers<void>();

  private constructor({ program, folder, env, answer = () => false }: BackendHostOptions) {
    this.#process = fork(program, {
      serialization: "advanced",
      env: { ...process.env, VELMORA_CONFIG_DIR: folder, VELMORA_DATA_DIR: "", ...env },
    });
    this.#process.once("exit", (code) =>
      this.#ready.reject(new Error(`The backend ended with ${code} before it was ready`)),
    );
    this.#channel = channelOver(processLine(this.#process));
    this.#channel.onMessage((message) => this.#received(FromBackend.parse(message)));
    this.#answer = answer;
  }

  static async start(options: BackendHostOptions): Promise<BackendHost> {
    const host = new BackendHost(options);
    await host.#ready.promise;
    return host;
  }

  get pid(): number | undefined {
    return this.#process.pid;
  }

  /** Opens a window, which calls the backend and checks every answer and event. */
  connect(token?: string): RpcClientInterface<AppContract> {
    const port = this.#channel.postWithPort({ kind: "connect", token } satisfies FromShell);
    return checkedClient(contract, channelTransport(port));
  }

  tell(message: FromShell): void {
    this.#channel.post(message);
  }

  blob(sha256: string, range?: string): Promise<FromBackend> {
    const id = this.#blobs.size;
    const { promise, resolve } = Promise.withResolvers<FromBackend>();
    this.#blobs.set(id, resolve);
    this.tell({ kind: "blob", id, sha256, range });
    return promise;
  }

  /** Ends the process in order; answers its exit code. */
  async shutDown(): Promise<number | null> {
    this.tell({ kind: "shutdown" });
    return exitCode(this.#process);
  }

  /** Ends it at once, as a crash would. */
  async kill(): Promise<void> {
    this.#process.kill("SIGKILL");
    await exitCode(this.#process);
  }

  #received(message: FromBackend): void {
    this.heard.push(message);
    if (message.kind === "ready") this.#ready.resolve();
    if (message.kind === "blob") this.#blobs.get(message.id)?.(message);
    if (message.kind === "req") this.tell(this.#response(message));
  }

  #response(request: ShellRequest): FromShell {
    const answered = { kind: "res", id: request.id, ok: true } as const;
    // Not readable as it is, so that a test sees whether something was stored in the clear.
    if (request.op === "encrypt") {
      return { ...answered, value: Buffer.from(request.value).toString("base64") };
    }
    if (request.op === "decrypt") {
      return { ...answered, value: Buffer.from(request.value, "base64").toString() };
    }
    return { ...answered, value: JSON.stringify(this.#answer(request)) };
  }
}
