import { Refusal } from "@velmora/protocol/refusal";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { UPDATING_ERROR_CODE } from "@velmora/protocol/server-updates";
import type { SessionMemory } from "../chat/session-memory.ts";

const UPDATING_MESSAGE = "Velmora is installing an update right now. Try again in a few seconds.";

export interface TurnStart {
  /** The turn answers a message that the person just sent. */
  readonly submitted: boolean;
  /** The session starts the turn by itself. */
  readonly wake?: boolean;
  /**
   * Stores the message or moves the branch; no other turn can come in between. What has to wait for
   * something checks with the signal whether the session is still its own.
   */
  readonly before?: (signal: AbortSignal) => Promise<void>;
  /** Takes back what `before` did if the turn, now stopped, wrote nothing. */
  readonly stopped?: () => Promise<void>;
}

export interface RunsDeps {
  /** Carries out a turn. It ends by itself once the signal fires, or is let go. */
  readonly run: (sessionId: string, signal: AbortSignal, turn: TurnStart) => Promise<void>;
  /** The session is free, and may be owed a next turn. */
  readonly afterRun: (sessionId: string, stopped: boolean) => void;
  readonly memories: () => readonly SessionMemory[];
  readonly warn: (message: string, error: unknown) => void;
  readonly now: () => number;
}

export interface RunSlot {
  readonly controller: AbortController;
  readonly startedAt: number;
  /** Settles when the run and its clean-up have ended; never fails. */
  readonly done: Promise<void>;
  /** It ended because its person has gone: what others have waiting needn't wait for anybody. */
  othersGoOn?: boolean;
}

/** Sees to it that a session has one run at a time. The run is current as long as it has the slot. */
export class Runs {
  readonly #deps: RunsDeps;
  readonly #slots = new Map<string, RunSlot>();
  readonly #wakeTurns = new Set<string>();
  readonly #discarding = new Set<string>();
  #closing = false;
  #updating = false;

  constructor(deps: RunsDeps) {
    this.#deps = deps;
  }

  /**
   * Starts a turn. The promise settles as soon as `before` has; the turn goes on by itself. Refused
   * without any trace while the session has a run.
   */
  async start(sessionId: string, turn: TurnStart): Promise<void> {
    const refusal = this.refusal(sessionId);
    if (refusal) throw refusal;
    for (const memory of this.#deps.memories()) memory.turnStarting?.(sessionId);
    if (turn.wake) this.#wakeTurns.add(sessionId);
    else this.#wakeTurns.delete(sessionId);

    const ready = Promise.withResolvers<void>();
    this.#take(sessionId, async (signal) => {
      try {
        await turn.before?.(signal);
        ready.resolve();
      } catch (error) {
        // Whoever started the turn hears of it; there is nothing to run.
        ready.reject(error);
        return;
      }
      if (!this.isCurrent(sessionId, signal)) return;
      for (const memory of this.#deps.memories()) memory.runBegan?.(sessionId);
      await this.#deps.run(sessionId, signal, turn);
    });
    return ready.promise;
  }

  /** Holds the session for other work than a turn, which answers its own outcome. */
  hold<Result>(sessionId: string, work: (signal: AbortSignal) => Promise<Result>): Promise<Result> {
    const result = Promise.withResolvers<Result>();
    this.#take(sessionId, (signal) => work(signal).then(result.resolve, result.reject));
    return result.promise;
  }

  /** Why no turn can start now. */
  refusal(sessionId: string): Error | null {
    if (this.#updating) return appError(UPDATING_ERROR_CODE, UPDATING_MESSAGE);
    return this.#slots.has(sessionId)
      ? new Refusal("busy", "A response is still being generated")
      : null;
  }

  isRunning(sessionId: string): boolean {
    return this.#slots.has(sessionId);
  }

  /** The session's run was stopped, and has yet to end. */
  isStopping(sessionId: string): boolean {
    return this.#slots.get(sessionId)?.controller.signal.aborted === true;
  }

  isCurrent(sessionId: string, signal: AbortSignal): boolean {
    return this.#slots.get(sessionId)?.controller.signal === signal;
  }

  isWakeTurn(sessionId: string): boolean {
    return this.#wakeTurns.has(sessionId);
  }

  slot(sessionId: string): RunSlot | undefined {
    return this.#slots.get(sessionId);
  }

  running(): string[] {
    return [...this.#slots.keys()];
  }

  /** Ends the run of somebody who has gone. Unlike after a Stop, what waits starts by itself. */
  abandon(sessionId: string): void {
    const slot = this.#slots.get(sessionId);
    if (!slot) return;
    slot.othersGoOn = !slot.controller.signal.aborted;
    slot.controller.abort();
  }

  /** Waits for the session's run, if it has one. */
  async settle(sessionId: string): Promise<void> {
    await this.#slots.get(sessionId)?.done;
  }

  /** Takes the session from a run that doesn't end; false when it has ended meanwhile. */
  letGo(sessionId: string, slot: RunSlot): boolean {
    if (this.#slots.get(sessionId) !== slot) return false;
    this.#slots.delete(sessionId);
    this.#wakeTurns.delete(sessionId);
    for (const memory of this.#deps.memories()) memory.letGo?.(sessionId);
    return true;
  }

  /** Whether the session may start a turn that nobody asked for. */
  mayGoOn(sessionId: string): boolean {
    return !this.#closing && !this.#discarding.has(sessionId);
  }

  close(): void {
    this.#closing = true;
  }

  setUpdating(updating: boolean): void {
    this.#updating = updating;
  }

  /** While the work is going, nothing starts by itself in a session that is being deleted. */
  async discard(sessionId: string, work: () => Promise<void>): Promise<void> {
    this.#discarding.add(sessionId);
    try {
      await work();
      for (const memory of this.#deps.memories()) memory.discard?.(sessionId);
    } finally {
      this.#discarding.delete(sessionId);
    }
  }

  #take(sessionId: string, work: (signal: AbortSignal) => Promise<void>): void {
    const controller = new AbortController();
    const { promise: done, resolve } = Promise.withResolvers<void>();
    // Before the work begins: until it first waits, it may already ask who runs here.
    this.#slots.set(sessionId, { controller, startedAt: this.#deps.now(), done });
    work(controller.signal)
      .catch((error) => this.#deps.warn(`the run of session ${sessionId} failed`, error))
      .finally(() => {
        if (this.isCurrent(sessionId, controller.signal)) this.#free(sessionId, controller.signal);
        resolve();
      });
  }

  #free(sessionId: string, { aborted }: AbortSignal): void {
    const goesOn = this.#slots.get(sessionId)?.othersGoOn;
    this.#slots.delete(sessionId);
    this.#wakeTurns.delete(sessionId);
    for (const memory of this.#deps.memories()) memory.runEnded?.(sessionId);
    this.#deps.afterRun(sessionId, aborted && !goesOn);
  }
}
