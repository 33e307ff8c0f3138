import type { RunnerMethod, RunnerParams, RunnerResult } from "@velmora/protocol/runner";
import { rec } from "../loose-values.ts";
import type { RunnerCallOptions, RunnerClient } from "./runner-client.ts";

const IDLE_MS = 15 * 60_000;

/** The runner that serves a folder now, with the shells that sessions have there. */
export class LiveRunner {
  readonly client: RunnerClient;
  readonly #shells = new Map<string, Promise<string>>();
  readonly #idle: NodeJS.Timeout;
  readonly #terminals = new Set<string>();
  readonly #backgroundCommands = new Set<string>();
  #calls = 0;
  #isReleased = false;

  constructor(client: RunnerClient) {
    this.client = client;
    this.#idle = setTimeout(() => this.#endIfIdle(), IDLE_MS).unref();
    client.exited.then(() => clearTimeout(this.#idle));
    client.on("pty.exit", ({ ptyId }) => this.#terminals.delete(ptyId));
  }

  /** Whether it takes calls, and will go on to. */
  get isServing(): boolean {
    return this.client.alive && !this.#isReleased;
  }

  /** Puts the end of an unused runner off. */
  used(): void {
    this.#idle.refresh();
  }

  async call<Method extends RunnerMethod>(
    method: Method,
    params: RunnerParams<Method>,
    options?: RunnerCallOptions,
  ): Promise<RunnerResult<Method>> {
    this.#calls++;
    try {
      const result = await this.client.call(method, params, options);
      this.#noteStarted(result);
      return result;
    } finally {
      this.#calls--;
      this.used();
    }
  }

  /** Each session has a shell of its own, which keeps its working folder and variables. */
  shellFor(sessionId: string): Promise<string> {
    const known = this.#shells.get(sessionId);
    if (known) return known;
    const opened = this.call("shell.open", { cwd: this.client.info.roots[0] }).then(
      ({ shellId }) => shellId,
    );
    this.#shells.set(sessionId, opened);
    opened.catch(() => this.#shells.delete(sessionId));
    return opened;
  }

  /** Ends it; from now on nobody gets it any more. */
  async release(): Promise<void> {
    this.#isReleased = true;
    clearTimeout(this.#idle);
    await this.client.shutdown();
  }

  /** A terminal or a server may work for hours without a call. */
  #noteStarted(result: unknown): void {
    const { ptyId, execId } = rec(result);
    if (typeof ptyId === "string") this.#terminals.add(ptyId);
    if (typeof execId === "string") this.#backgroundCommands.add(execId);
  }

  async #endIfIdle(): Promise<void> {
    const isWorking = await this.#runsCommands();
    if (isWorking || this.#calls > 0 || this.#terminals.size > 0) this.used();
    else await this.release();
  }

  async #runsCommands(): Promise<boolean> {
    for (const execId of this.#backgroundCommands) {
      const ended = { running: false };
      const { running } = await this.client.call("shell.read", { execId }).catch(() => ended);
      if (running) return true;
      this.#backgroundCommands.delete(execId);
    }
    return false;
  }
}
