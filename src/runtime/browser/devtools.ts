/*
 * Speaks the DevTools protocol over a pair of pipes, for the browser and for its pages at once. A
 * command gets a number and waits in a map until the answer with that number arrives, while events
 * go to the emitter of their session. Sessions are thin views on one Devtools object, which holds
 * the calls, the listeners and the unfinished input. When a page detaches or the input closes, the
 * calls that still wait are rejected, so that nobody waits forever.
 */
import { EventEmitter } from "node:events";
import type { Readable, Writable } from "node:stream";
// Types alone, from the package that `tsconfig.json` names.
import type { Protocol } from "devtools-protocol";

export type Commands = Protocol.CommandParameters;
export type Results = Protocol.CommandReturnValues;
export type Events = Protocol.Events;

/** The browser itself, or one of its pages. */
export interface DevtoolsSession {
  /** Fails when the browser refuses, and when the page or the browser is gone. */
  send<Method extends keyof Commands>(
    method: Method,
    parameters?: Commands[Method],
  ): Promise<Results[Method]>;
  on<Name extends keyof Events>(name: Name, listener: (event: Events[Name]) => void): () => void;
}

interface Message {
  readonly id?: number;
  readonly method?: string;
  readonly params?: unknown;
  readonly result?: unknown;
  readonly error?: { readonly message: string };
  readonly sessionId?: string;
}

interface Call {
  /**
   * Undefined for a call to the browser itself; otherwise it lets a detached page's calls be
   * found.
   */
  readonly sessionId: string | undefined;
  readonly answer: PromiseWithResolvers<unknown>;
}

/** Speaks with a browser over the pipes that it was started with. Messages end with a zero byte. */
export class Devtools {
  /** The browser as a whole. */
  readonly browser: DevtoolsSession;
  readonly #output: Writable;
  readonly #calls = new Map<number, Call>();
  readonly #events = new Map<string | undefined, EventEmitter>();
  /**
   * The start of a message whose zero byte hasn't arrived yet.
   */
  #pieces: Buffer[] = [];
  #lastId = 0;
  #isClosed = false;

  constructor(input: Readable, output: Writable) {
    this.#output = output;
    this.browser = this.session(undefined);
    input.on("data", (chunk: Buffer) => this.#received(chunk));
    input.on("close", () => this.#closed());
    // The end of the browser is told by the other pipe, too.
    input.on("error", () => {});
    output.on("error", () => {});
    // Detachments are reported as events of the browser's own session, so that session has to
    // exist by now.
    this.browser.on("Target.detachedFromTarget", ({ sessionId }) => this.#detached(sessionId));
  }

  session(sessionId: string | undefined): DevtoolsSession {
    return {
      send: (method, parameters) => this.#send(method, parameters, sessionId),
      on: (name, listener) => {
        const events = this.#eventsOf(sessionId);
        events.on(name, listener);
        return () => events.off(name, listener);
      },
    };
  }

  #send<Method extends keyof Commands>(
    method: Method,
    params: Commands[Method] | undefined,
    sessionId: string | undefined,
  ): Promise<Results[Method]> {
    // After the close no answer can come, so a call entered now would never settle.
    if (this.#isClosed) return Promise.reject(new Error(GONE));
    const id = ++this.#lastId;
    const answer = Promise.withResolvers<unknown>();
    this.#calls.set(id, { sessionId, answer });
    // JSON.stringify leaves out an undefined sessionId, which addresses the browser itself. It
    // also escapes zero characters, so the byte at the end can't occur within a message.
    this.#output.write(`${JSON.stringify({ id, method, params: params ?? {}, sessionId })}\0`);
    return answer.promise as Promise<Results[Method]>;
  }

  #received(chunk: Buffer): void {
    let rest = chunk;
    // One chunk may hold several messages or a part of one: {"id":1}, a zero byte and {"id" give
    // one message and keep the last five bytes for the next chunk. The pieces are joined before
    // decoding, because a chunk may end in the middle of a UTF-8 character.
    for (let end = rest.indexOf(0); end >= 0; end = rest.indexOf(0)) {
      this.#pieces.push(rest.subarray(0, end));
      const text = Buffer.concat(this.#pieces).toString("utf8");
      this.#pieces = [];
      rest = rest.subarray(end + 1);
      this.#handle(JSON.parse(text));
    }
    if (rest.length > 0) this.#pieces.push(rest);
  }

  #handle(message: Message): void {
    // Events have a method, answers don't.
    if (message.method) {
      this.#events.get(message.sessionId)?.emit(message.method, message.params);
      return;
    }
    // Numbers start at 1, so a message without an id finds no call at 0 and is dropped.
    const call = this.#calls.get(message.id ?? 0);
    this.#calls.delete(message.id ?? 0);
    if (message.error) call?.answer.reject(new Error(message.error.message));
    else call?.answer.resolve(message.result);
  }

  #detached(sessionId: string): void {
    this.#events.delete(sessionId);
    this.#endCalls((call) => call.sessionId === sessionId);
  }

  #closed(): void {
    this.#isClosed = true;
    this.#endCalls(() => true);
  }

  #endCalls(concerns: (call: Call) => boolean): void {
    // A Map may lose entries while it is iterated, so the others are still visited.
    for (const [id, call] of this.#calls) {
      if (!concerns(call)) continue;
      this.#calls.delete(id);
      call.answer.reject(new Error(GONE));
    }
  }

  #eventsOf(sessionId: string | undefined): EventEmitter {
    const known = this.#events.get(sessionId);
    if (known) return known;
    // Zero lifts the limit of ten listeners per event, beyond which Node prints a warning.
    const events = new EventEmitter().setMaxListeners(0);
    this.#events.set(sessionId, events);
    return events;
  }
}

const GONE = "The browser or its page is gone.";
