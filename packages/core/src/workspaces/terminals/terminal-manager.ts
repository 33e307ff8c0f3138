import { randomUUID } from "node:crypto";
import type { RunnerEvents } from "@velmora/protocol/runner";
import type { Workspace } from "../workspace.ts";
import { type MissedOutput, TerminalOutput } from "./terminal-output.ts";

/** How long a terminal waits for its person to come back. */
const DETACHED_TTL_MS = 300_000;
/** How often a client that doesn't keep up is looked at again. */
const RETRY_MS = 100;
const CLOSE_MS = 3_000;

export interface TerminalSize {
  readonly cols: number;
  readonly rows: number;
}

export interface TerminalManagerDeps<Owner> {
  readonly data: (owner: Owner, terminalId: string, data: string) => void;
  readonly exit: (owner: Owner, terminalId: string, code: number | null) => void;
  /** The connection is still there, and still the person's. */
  readonly isThere: (owner: Owner, person: string) => boolean;
  /** Much of what the connection was sent hasn't reached the client yet. */
  readonly isBehind: (owner: Owner) => boolean;
}

interface Terminal<Owner> {
  readonly runner: Workspace["runner"];
  readonly ptyId: string;
  readonly person: string;
  readonly output: TerminalOutput;
  readonly unsubscribe: () => void;
  /** The connection that shows it; null while nobody does. */
  owner: Owner | null;
  /** Closes it once nobody came back. */
  expiry: NodeJS.Timeout | null;
  /** Sends the rest as soon as the client keeps up again. */
  retry: NodeJS.Timeout | null;
}

type PtyEvent =
  | { readonly name: "data"; readonly about: RunnerEvents["pty.data"] }
  | { readonly name: "exit"; readonly about: RunnerEvents["pty.exit"] };

/** People's terminals in their folders. Each is shown by one connection, and outlives it for a while. */
export class TerminalManager<Owner> {
  readonly #deps: TerminalManagerDeps<Owner>;
  readonly #terminals = new Map<string, Terminal<Owner>>();

  constructor(deps: TerminalManagerDeps<Owner>) {
    this.#deps = deps;
  }

  /** The folder is relative to the workspace's root, which it is without one. */
  async open(
    owner: Owner,
    person: string,
    workspace: Workspace,
    { cols, rows }: TerminalSize,
    folder?: string,
  ): Promise<string> {
    const { runner, root } = workspace;
    const id = randomUUID();
    // The first output may come in the same moment as the answer, which gives the terminal's name.
    const early: PtyEvent[] = [];
    let receive = (event: PtyEvent): void => void early.push(event);
    const stops = [
      runner.on("pty.data", (about) => receive({ name: "data", about })),
      runner.on("pty.exit", (about) => receive({ name: "exit", about })),
    ];
    const unsubscribe = () => {
      for (const stop of stops) stop();
    };
    try {
      const { ptyId } = await runner.call("pty.open", { cwd: folder ?? root, cols, rows });
      const output = new TerminalOutput();
      const terminal = { runner, ptyId, person, output, unsubscribe, owner };
      this.#terminals.set(id, { ...terminal, expiry: null, retry: null });
      receive = (event) => this.#heard(id, event);
      early.forEach(receive);
      // Nobody else would tell of a shell whose machine is gone.
      void runner.exited.then(() => receive({ name: "exit", about: { ptyId, code: null } }));
    } catch (error) {
      unsubscribe();
      throw error;
    }
    if (!this.#deps.isThere(owner, person)) {
      await this.#shut(id);
      throw closed();
    }
    return id;
  }

  /** Another connection of the person may have shown it until now. */
  attach(owner: Owner, person: string, id: string, since: number): MissedOutput {
    const terminal = this.#terminals.get(id);
    if (terminal?.person !== person) throw closed();
    stopTimers(terminal);
    terminal.owner = owner;
    return terminal.output.resume(since);
  }

  async write(owner: Owner, id: string, data: string): Promise<void> {
    const { runner, ptyId } = this.#shownBy(owner, id);
    await runner.call("pty.write", { ptyId, data });
  }

  async resize(owner: Owner, id: string, cols: number, rows: number): Promise<void> {
    const { runner, ptyId } = this.#shownBy(owner, id);
    await runner.call("pty.resize", { ptyId, cols, rows });
  }

  async close(owner: Owner, id: string): Promise<void> {
    this.#shownBy(owner, id);
    await this.#shut(id);
  }

  /** The connection has closed, or is no longer the person's. */
  detachAll(owner: Owner): void {
    for (const [id, terminal] of this.#terminals) {
      if (terminal.owner !== owner) continue;
      stopTimers(terminal);
      terminal.owner = null;
      terminal.expiry = setTimeout(() => void this.#shut(id), DETACHED_TTL_MS).unref();
    }
  }

  /** All of them, or one person's. */
  async closeAll(person?: string): Promise<void> {
    const ids = [...this.#terminals]
      .filter(([, terminal]) => person === undefined || terminal.person === person)
      .map(([id]) => id);
    await Promise.all(ids.map((id) => this.#shut(id)));
  }

  #shownBy(owner: Owner, id: string): Terminal<Owner> {
    const terminal = this.#terminals.get(id);
    if (terminal?.owner !== owner) throw closed();
    return terminal;
  }

  #heard(id: string, event: PtyEvent): void {
    const terminal = this.#terminals.get(id);
    if (!terminal || event.about.ptyId !== terminal.ptyId) return;
    if (event.name === "data") {
      terminal.output.add(Buffer.from(event.about.b64, "base64"));
      this.#send(id, terminal);
      return;
    }
    const { owner, output } = terminal;
    this.#release(id);
    if (owner === null) return;
    const rest = output.next();
    if (rest) this.#deps.data(owner, id, rest);
    this.#deps.exit(owner, id, event.about.code);
  }

  #send(id: string, terminal: Terminal<Owner>): void {
    const { owner, output, retry } = terminal;
    if (owner === null || retry) return;
    if (this.#deps.isBehind(owner)) {
      terminal.retry = setTimeout(() => {
        terminal.retry = null;
        this.#send(id, terminal);
      }, RETRY_MS).unref();
      return;
    }
    const data = output.next();
    if (data) this.#deps.data(owner, id, data);
  }

  /** Forgotten first, so that each terminal ends once. */
  async #shut(id: string): Promise<void> {
    const terminal = this.#release(id);
    const { runner, ptyId } = terminal ?? {};
    if (!ptyId) return;
    // It may have ended by itself. A machine that is gone would be waited for.
    const signal = AbortSignal.timeout(CLOSE_MS);
    await runner?.call("pty.close", { ptyId }, { signal }).catch(() => {});
  }

  #release(id: string): Terminal<Owner> | undefined {
    const terminal = this.#terminals.get(id);
    if (!terminal) return undefined;
    stopTimers(terminal);
    terminal.unsubscribe();
    this.#terminals.delete(id);
    return terminal;
  }
}

function stopTimers(terminal: Terminal<unknown>): void {
  if (terminal.expiry) clearTimeout(terminal.expiry);
  if (terminal.retry) clearTimeout(terminal.retry);
  terminal.expiry = null;
  terminal.retry = null;
}

const closed = () => new Error("This terminal is closed.");
