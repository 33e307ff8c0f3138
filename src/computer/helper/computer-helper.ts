/*
 * Runs the helper as a child process and exchanges JSON-RPC messages with it, one per line, over
 * stdin and stdout. The first call launches it and waits for the initialize answer; after that,
 * answers are matched to waiting calls by id, and messages without an id go to the listeners. The
 * running process and the start promise are shared state: when they are cleared by an exit or a
 * restart, the next call launches again. Waiting calls belong to their own process, so the end of
 * an old one can't reject those of its successor.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { after } from "@velmora/core/after";
import type { Clock } from "@velmora/core/clock";
import { LineSplitter } from "@velmora/core/line-splitter";
import { Listeners } from "@velmora/core/listeners";
import { isRecord, num, parseJson, rec, str } from "@velmora/core/loose-values";
import { COMPUTER_PROTOCOL_VERSION } from "@velmora/protocol/computer";
import { HelperError, HelperErrorCode } from "./helper-error.ts";
import type { CallHelper } from "./helper-types.ts";

/**
 * Applies to initialize and shutdown as well, since both go through #send.
 */
const CALL_MS = 30_000;

export interface HelperNotification {
  readonly method: string;
  readonly params: Readonly<Record<string, unknown>>;
}

/** What the helper can do, as it says at its start. */
export interface HelperAbilities {
  /** It can work inside one window, without the person's mouse and keyboard. */
  readonly background: boolean;
}

interface Running {
  readonly process: ChildProcess;
  readonly calls: Map<number, PromiseWithResolvers<unknown>>;
}

/** The native program that sees the screen and works the mouse and keyboard. It starts when needed. */
export class ComputerHelper {
  readonly #path: string;
  readonly #version: string;
  readonly #clock: Pick<Clock, "sleep">;
  readonly #notifications = new Listeners<HelperNotification>();
  #running: Running | null = null;
  /**
   * Holds the promise rather than its result, so calls that arrive during the launch share one
   * process.
   */
  #started: Promise<HelperAbilities> | null = null;
  /**
   * Keeps counting across restarts, so ids aren't reused by a new process.
   */
  #lastId = 0;

  constructor(path: string, version: string, clock: Pick<Clock, "sleep">) {
    this.#path = path;
    this.#version = version;
    this.#clock = clock;
  }

  start(): Promise<HelperAbilities> {
    this.#started ??= this.#launch();
    return this.#started;
  }

  readonly call: CallHelper = async (method, params) => {
    await this.start();
    // The helper is a part of the app, as trusted as the types that say what it answers.
    return (await this.#send(method, params)) as never;
  };

  onNotification(listener: (notification: HelperNotification) => void): () => void {
    return this.#notifications.add(listener);
  }

  /** The next call starts a fresh one. */
  restart(): void {
    // The fields are cleared before the kill. When the exit event comes later, #ended rejects the
    // calls still waiting but leaves a newer process alone.
    const running = this.#running;
    this.#running = null;
    this.#started = null;
    running?.process.stdin?.end();
    running?.process.kill();
  }

  async shutdown(): Promise<void> {
    if (!this.#running) return;
    // Goes through #send, because call would launch a helper if it had stopped meanwhile. A failed
    // or unanswered request still leads to the kill below.
    await this.#send("shutdown", {}).catch(() => {});
    this.restart();
  }

  async #launch(): Promise<HelperAbilities> {
    // A path such as "helper.mts" or "helper.js" is run with the current Node executable; another
    // one is started directly.
    const isScript = /\.[cm]?[jt]s$/.test(this.#path);
    const [file, args] = isScript ? [process.execPath, [this.#path]] : [this.#path, []];
    const child = spawn(file, args, { windowsHide: true });
    const running: Running = { process: child, calls: new Map() };
    // Set before initialize is sent, because #send takes the process from this field.
    this.#running = running;
    const lines = new LineSplitter((line) => this.#heard(running, line));
    child.stdout.setEncoding("utf8").on("data", (text: string) => lines.push(text));
    child.stderr.setEncoding("utf8").on("data", (text: string) => {
      console.warn(`[computer] ${text.trimEnd()}`);
    });
    // Without a listener, a write to a closed pipe would raise an uncaught error; the exit handler
    // rejects the waiting calls.
    child.stdin.on("error", () => {});
    child.on("error", (error) => {
      this.#ended(running, `The computer use helper couldn't start: ${error.message}`);
    });
    child.on("exit", (code) => {
      this.#ended(running, `The computer use helper stopped (${code ?? "signal"}).`);
    });
    const client = { name: "velmora", version: this.#version };
    const hello = { protocolVersion: COMPUTER_PROTOCOL_VERSION, client };
    // Using call here would wait for the start promise that this method has yet to fulfil.
    const { supports } = rec(await this.#send("initialize", hello));
    return { background: rec(supports).background === true };
  }

  async #send(method: string, params: object): Promise<unknown> {
    const running = this.#running;
    if (!running?.process.stdin?.writable) {
      throw new HelperError("The computer use helper isn’t running.", HelperErrorCode.Failed);
    }
    const id = ++this.#lastId;
    const answer = Promise.withResolvers<unknown>();
    // Registered before the write, so the answer finds its entry.
    running.calls.set(id, answer);
    running.process.stdin.write(`${JSON.stringify({ jsonrpc: "2.0", id, method, params })}\n`);
    const stopWaiting = after(this.#clock, CALL_MS, () => {
      const message = `The computer use helper didn't answer ${method}.`;
      answer.reject(new HelperError(message, HelperErrorCode.Failed));
    });
    try {
      return await answer.promise;
    } finally {
      stopWaiting();
      // An answer after the timeout finds no entry and is dropped.
      running.calls.delete(id);
    }
  }

  #heard({ calls }: Running, line: string): void {
    const message = parseJson(line);
    if (!isRecord(message)) return;
    const { id, method, params, result, error } = message;
    if (id === undefined) {
      if (typeof method === "string") this.#notifications.tell({ method, params: rec(params) });
      return;
    }
    // The map has numeric keys, so an id sent back as "7" still finds call 7.
    const call = calls.get(Number(id));
    if (!isRecord(error)) call?.resolve(result);
    else {
      const code = num(error.code) ?? HelperErrorCode.Failed;
      call?.reject(new HelperError(str(error.message) ?? "", code, rec(error.data)));
    }
  }

  #ended(running: Running, message: string): void {
    for (const call of running.calls.values()) {
      call.reject(new HelperError(message, HelperErrorCode.Failed));
    }
    // An old process may end after a restart; without this comparison it would clear the state of
    // the new one.
    if (this.#running !== running) return;
    this.#running = null;
    this.#started = null;
  }
}
