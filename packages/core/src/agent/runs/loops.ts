import type { LoopSchedule } from "@velmora/protocol/domain";
import {
  LOOP_MAX_AGE_MS,
  LOOP_MAX_PER_SESSION,
  LOOP_MAX_PER_USER,
  LOOP_MAX_RUNS,
  LOOP_MIN_INTERVAL_MS,
} from "@velmora/protocol/loops";
import { newId } from "../../store/new-id.ts";
import type { BackgroundTasks, TaskEnd } from "../sub-agents/background-tasks.ts";

export interface LoopsDeps {
  readonly tasks: Pick<BackgroundTasks, "addLoop" | "endLoop" | "loopChanged">;
  /** Whether the session has a run or asks its person something. */
  readonly busy: (sessionId: string) => boolean;
  readonly send: (sessionId: string, tick: LoopTick) => void;
  readonly minIntervalMs?: number;
  readonly now?: () => number;
}

export interface LoopTick {
  readonly loopId: string;
  readonly prompt: string;
  /** Counted from 1. */
  readonly run: number;
  readonly intervalMs: number;
}

/** A person or a session has as many loops as it may have. */
export class LoopLimitError extends Error {
  override readonly name = "LoopLimitError";
}

interface Loop {
  readonly id: string;
  readonly sessionId: string;
  readonly owner: string | null;
  readonly prompt: string;
  readonly intervalMs: number;
  readonly startedAt: number;
  runs: number;
  nextAt: number;
  /** It was due while the session was busy. */
  waiting: boolean;
  timer?: NodeJS.Timeout;
}

/** Sends a prompt into a session again and again, whenever it is due and the session is free. */
export class Loops {
  readonly minIntervalMs: number;
  readonly #deps: LoopsDeps;
  readonly #now: () => number;
  /** The oldest first. */
  readonly #loops = new Map<string, Loop>();

  constructor(deps: LoopsDeps) {
    this.#deps = deps;
    this.#now = deps.now ?? Date.now;
    this.minIntervalMs = deps.minIntervalMs ?? LOOP_MIN_INTERVAL_MS;
  }

  /** Fails with a `LoopLimitError`. */
  start(
    sessionId: string,
    prompt: string,
    wantedMs: number,
    owner: string | null = null,
  ): { taskId: string; intervalMs: number } {
    this.#checkLimits(sessionId, owner);
    const id = `loop:${newId()}`;
    const intervalMs = Math.max(wantedMs, this.minIntervalMs);
    const now = this.#now();
    const times = { startedAt: now, nextAt: now, runs: 0, waiting: false };
    const loop: Loop = { id, sessionId, owner, prompt, intervalMs, ...times };
    this.#loops.set(id, loop);
    const stop = () => this.#end(loop, "stopped");
    this.#deps.tasks.addLoop(sessionId, { id, prompt, schedule: scheduleOf(loop), stop });
    this.#due(loop);
    return { taskId: id, intervalMs };
  }

  list(sessionId: string): Pick<Loop, "id" | "prompt" | "intervalMs">[] {
    return this.#of(sessionId).map(({ id, prompt, intervalMs }) => ({ id, prompt, intervalMs }));
  }

  /** Ends the loop of that number, counted from 1, or id; null ends all. Answers how many. */
  stop(sessionId: string, target: string | null): number {
    const stopped = this.#of(sessionId).filter(
      ({ id }, index) =>
        target === null || [id, id.slice("loop:".length), `${index + 1}`].includes(target),
    );
    for (const loop of stopped) this.#end(loop, "stopped");
    return stopped.length;
  }

  /** The session is free: the loop that waits longest sends. False when none did. */
  idle(sessionId: string): boolean {
    const waiting = this.#of(sessionId).find((loop) => loop.waiting);
    if (!waiting || this.#deps.busy(sessionId)) return false;
    this.#send(waiting);
    return true;
  }

  /** The person wants quiet now, so everything that was due is skipped. */
  stopped(sessionId: string): void {
    for (const loop of this.#of(sessionId)) this.#scheduleNext(loop);
  }

  /** For a session that is being deleted, with its tasks. */
  forget(sessionId: string): void {
    for (const loop of this.#of(sessionId)) this.#drop(loop);
  }

  dispose(): void {
    for (const loop of this.#loops.values()) this.#drop(loop);
  }

  #checkLimits(sessionId: string, owner: string | null): void {
    if (this.#of(sessionId).length >= LOOP_MAX_PER_SESSION) {
      throw new LoopLimitError(
        `This session already has ${LOOP_MAX_PER_SESSION} loops running, the most one session may have. Stop one first with /loop stop.`,
      );
    }
    const owned = this.#loops.values().filter((loop) => loop.owner === owner);
    if (owner !== null && [...owned].length >= LOOP_MAX_PER_USER) {
      throw new LoopLimitError(
        `You already have ${LOOP_MAX_PER_USER} loops running across your sessions, the most one person may have. Stop one first with /loop stop in its session.`,
      );
    }
  }

  #due(loop: Loop): void {
    if (this.#now() - loop.startedAt >= LOOP_MAX_AGE_MS) {
      this.#end(loop, "done");
    } else if (this.#deps.busy(loop.sessionId)) {
      loop.waiting = true;
      this.#announce(loop);
    } else {
      this.#send(loop);
    }
  }

  #send(loop: Loop): void {
    loop.runs++;
    const { id: loopId, sessionId, prompt, runs: run, intervalMs } = loop;
    // The send comes last: the turn that it starts already finds the loop as it goes on.
    if (run >= LOOP_MAX_RUNS) this.#end(loop, "done");
    else this.#scheduleNext(loop);
    this.#deps.send(sessionId, { loopId, prompt, run, intervalMs });
  }

  #scheduleNext(loop: Loop): void {
    clearTimeout(loop.timer);
    loop.waiting = false;
    loop.nextAt = this.#now() + loop.intervalMs;
    loop.timer = setTimeout(() => this.#due(loop), loop.intervalMs).unref();
    this.#announce(loop);
  }

  #end(loop: Loop, status: TaskEnd): void {
    if (!this.#loops.has(loop.id)) return;
    this.#drop(loop);
    loop.waiting = false;
    const schedule = { ...scheduleOf(loop), nextAt: null };
    this.#deps.tasks.endLoop(loop.sessionId, loop.id, status, schedule);
  }

  #drop(loop: Loop): void {
    clearTimeout(loop.timer);
    this.#loops.delete(loop.id);
  }

  #announce(loop: Loop): void {
    this.#deps.tasks.loopChanged(loop.sessionId, loop.id, scheduleOf(loop));
  }

  #of(sessionId: string): Loop[] {
    return [...this.#loops.values()].filter((loop) => loop.sessionId === sessionId);
  }
}

const scheduleOf = ({ intervalMs, runs, nextAt, waiting }: Loop): LoopSchedule => ({
  intervalMs,
  runs,
  nextAt,
  waiting,
});
