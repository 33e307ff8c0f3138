import { after } from "@velmora/core/after";
import type { Clock } from "@velmora/core/clock";
import { messageOf } from "@velmora/core/message-of";
import { APP } from "@velmora/protocol/app";
import type { Port } from "@velmora/protocol/channel";
import type { Connection, LinkProblem } from "@velmora/protocol/connection";
import { FromConnection, type ToConnection } from "@velmora/protocol/connection-messages";
import { FromBackend, type FromShell, type ShellRequest } from "@velmora/protocol/shell-messages";
import { z } from "zod";
import type { PanelLink } from "../../browser/panel/panel-link.ts";
import type { AppWindow } from "../../runtime/app-window.ts";
import type { PageSocket } from "../../runtime/window/window-ports.ts";
import { BlobReads, type StoredFile } from "./blob-reads.ts";
import type { HostedChild } from "./child-program.ts";
import { openPanelLink } from "./panel-port.ts";

export interface ProcessHostOptions {
  readonly connection: () => Connection | null;
  readonly token: () => string | null;
  readonly start: (connection: Connection) => HostedChild;
  /** Does what only the shell can, for the process that asks. */
  readonly answer: (request: ShellRequest) => Promise<unknown>;
  /** Returns the address at which a page gets its socket. */
  readonly offerSocket: (taken: (socket: PageSocket) => void) => string;
  readonly ready: () => void;
  readonly problemChanged: (problem: LinkProblem | null) => void;
  readonly coopAwake: (sessionIds: readonly string[]) => void;
  readonly trusted: (root: string) => void;
  readonly clock: Pick<Clock, "sleep">;
}

type ToChild = FromShell | ToConnection;
const FromChild = z.union([FromBackend, FromConnection]);
type FromChild = z.infer<typeof FromChild>;

const FIRST_RESTART_MS = 500;
const LONGEST_RESTART_MS = 30_000;
const LONGEST_END_MS = 5000;

/**
 * Runs the one process that the windows speak with: the backend of this computer, or the one that
 * connects them to a server.
 */
export class ProcessHost {
  readonly #options: ProcessHostOptions;
  readonly #blobs = new BlobReads();
  /** Asked for a port while there was nobody to give it one. */
  readonly #waiting = new Set<AppWindow>();
  #child: HostedChild | null = null;
  #isReady = false;
  #isQuitting = false;
  /** How often in a row a process ended before it was ready. */
  #failedStarts = 0;
  #stopWaiting = () => {};
  #problem: LinkProblem | null = null;

  constructor(options: ProcessHostOptions) {
    this.#options = options;
  }

  /** Why the windows reach nobody; null while they do. */
  get problem(): LinkProblem | null {
    return this.#problem;
  }

  /** Does nothing before a connection is chosen, and while a process runs. */
  start(): void {
    const connection = this.#options.connection();
    this.#stopWaiting();
    if (!connection || this.#child) return;
    // Why the last one didn't start counts until one has.
    if (this.#problem?.code !== NOT_STARTED) this.#setProblem(null);
    const child = this.#options.start(connection);
    this.#child = child;
    this.#isReady = false;
    child.channel.onMessage((message) => {
      const { data } = FromChild.safeParse(message);
      if (data && this.#child === child) this.#received(data, child);
    });
    void child.ended.then((code) => this.#ended(child, code));
  }

  /** Settles when the process has ended. The next start begins anew. */
  async stop(): Promise<void> {
    const child = this.#child;
    this.#stopWaiting();
    this.#failedStarts = 0;
    this.#setProblem(null);
    this.#child = null;
    this.#isReady = false;
    if (!child) return;
    child.channel.post({ kind: "shutdown" } satisfies ToChild);
    const stopKilling = after(this.#options.clock, LONGEST_END_MS, () => child.kill());
    await child.ended;
    stopKilling();
  }

  /** For when the app quits: the process ends by itself then. */
  quit(): Promise<unknown> {
    this.#isQuitting = true;
    this.#stopWaiting();
    this.post({ kind: "shutdown" });
    return this.#child?.ended ?? Promise.resolve();
  }

  /** Does nothing while no process runs. */
  post(message: ToChild): void {
    this.#child?.channel.post(message);
  }

  /** Gives the window's page a port, now or as soon as there is somebody behind it. */
  connect(window: AppWindow): void {
    if (this.#child && this.#isReady) this.#link(window);
    else this.#waiting.add(window);
  }

  /** A port for the browser's side panel, or the sentence that says why there is none. */
  openPanel(deliver: (message: unknown) => void, ended: () => void): PanelLink | string {
    if (!this.#options.connection()) return "Open the Velmora app and choose where it runs first.";
    if (!this.#child || !this.#isReady) return "Velmora is starting: try again in a moment.";
    const token = this.#options.token();
    if (!token) return "Sign in to the Velmora app first.";
    const port = this.openPort(token);
    return port
      ? openPanelLink(port, deliver, ended)
      : "Velmora is starting: try again in a moment.";
  }

  /** The shell's own line to the backend, as the person with this sign-in. Null while nobody answers. */
  openPort(token: string): Port | null {
    return this.#child && this.#isReady ? portAs(token, this.#child) : null;
  }

  /** Null when the backend has no such file, and while there is no backend. */
  async readBlob(sha256: string, range?: string): Promise<StoredFile | null> {
    if (!this.#child || !this.#isReady) return null;
    return await this.#blobs.read((id) => {
      this.post({ kind: "blob", id, sha256, ...(range !== undefined && { range }) });
    });
  }

  #received(message: FromChild, child: HostedChild): void {
    switch (message.kind) {
      case "ready":
        this.#becameReady();
        break;
      case "failed":
        this.#setProblem({ code: NOT_STARTED, message: message.message });
        break;
      case "link":
        this.#setProblem(message.problem);
        break;
      case "blob":
        this.#blobs.answered(message);
        break;
      case "coop-awake":
        this.#options.coopAwake(message.sessionIds);
        break;
      case "trusted":
        this.#options.trusted(message.root);
        break;
      case "req":
        void this.#answer(message, child);
    }
  }

  #becameReady(): void {
    this.#isReady = true;
    this.#failedStarts = 0;
    if (this.#problem?.code === NOT_STARTED) this.#setProblem(null);
    this.post({ kind: "token", token: this.#options.token() });
    const waiting = [...this.#waiting];
    this.#waiting.clear();
    for (const window of waiting) this.#link(window);
    this.#options.ready();
  }

  #link(window: AppWindow): void {
    const child = this.#child;
    if (window.isClosed || !child) return;
    const address = this.#options.offerSocket(({ socket, ...facts }) => {
      const token = this.#options.token();
      // The page asks anew when its port closes.
      if (this.#child !== child) socket.destroy();
      else {
        const message = { kind: "connect", ...(token && { token }) } satisfies ToChild;
        child.channel.postWithSocket(message, socket, facts);
      }
    });
    window.send("backend-port", address);
  }

  async #answer(request: ShellRequest, { channel }: HostedChild): Promise<void> {
    const { id, op } = request;
    const answer = (message: Extract<ToChild, { kind: "res" }>) => channel.post(message);
    try {
      const value = await this.#options.answer(request);
      const isText = op === "encrypt" || op === "decrypt";
      answer({ kind: "res", id, ok: true, value: isText ? value : JSON.stringify(value ?? null) });
    } catch (error) {
      answer({ kind: "res", id, ok: false, error: messageOf(error) || "That didn’t work." });
    }
  }

  #ended(child: HostedChild, code: number | null): void {
    this.#blobs.lost();
    if (this.#child !== child) return;
    const wasReady = this.#isReady;
    this.#child = null;
    this.#isReady = false;
    if (code === 0 || this.#isQuitting) return;
    if (!wasReady) {
      this.#failedStarts += 1;
      const message = `${APP.name} ended before it was ready (${code ?? "killed"}).`;
      if (this.#problem?.code !== NOT_STARTED) this.#setProblem({ code: NOT_STARTED, message });
    }
    const wait = FIRST_RESTART_MS * 2 ** Math.max(0, this.#failedStarts - 1);
    const { clock } = this.#options;
    this.#stopWaiting = after(clock, Math.min(wait, LONGEST_RESTART_MS), () => this.start());
  }

  #setProblem(problem: LinkProblem | null): void {
    if (problem === this.#problem) return;
    this.#problem = problem;
    this.#options.problemChanged(problem);
  }
}

const NOT_STARTED = "not-started";

const portAs = (token: string, { channel }: HostedChild): Port =>
  channel.postWithPort({ kind: "connect", token } satisfies ToChild);
