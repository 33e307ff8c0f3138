import type { ChildProcess } from "node:child_process";
import { constants } from "node:os";
import type { Readable } from "node:stream";
import { cancelled } from "../errors.ts";

/** How long a killed process may take to go; one that waits for a dead disk never does. */
const KILL_WAIT_MS = 3_000;
/** More than a pipe holds, so whatever was written before the end has been read by then. */
const PIPE_BYTES = 1024 * 1024;
const MAX_TIMER_MS = 2 ** 31 - 1;

export interface ProcessEnd {
  readonly exitCode: number | null;
  readonly timedOut: boolean;
  /** Killed, but not gone yet. */
  readonly stillRunning: boolean;
}

export interface EndOptions {
  readonly child: ChildProcess;
  /** What carries the process's output. */
  readonly outputs: readonly Readable[];
  readonly timeoutMs?: number | undefined;
  readonly signal?: AbortSignal | undefined;
  readonly kill: () => void;
}

/**
 * Waits for a process's own end and reads what it left in its pipes. It doesn't wait for the pipes'
 * end: a server started in the background holds them for as long as it runs.
 */
export async function processEnd(options: EndOptions): Promise<ProcessEnd> {
  const { child, outputs, timeoutMs, signal, kill } = options;
  let timedOut = false;
  const timers: NodeJS.Timeout[] = [];
  const end = await new Promise<number | null | "stuck">((resolve, reject) => {
    child.once("exit", (code, by) => resolve(exitCode(code, by)));
    const onAbort = () => {
      kill();
      reject(cancelled());
    };
    if (signal?.aborted) return onAbort();
    signal?.addEventListener("abort", onAbort, { once: true });
    if (timeoutMs === undefined) return;
    const onTimeout = () => {
      timedOut = true;
      kill();
      timers.push(setTimeout(() => resolve("stuck"), KILL_WAIT_MS));
    };
    timers.push(setTimeout(onTimeout, Math.min(timeoutMs, MAX_TIMER_MS)));
  }).finally(() => {
    for (const timer of timers) clearTimeout(timer);
  });
  await drained(outputs);
  if (end === "stuck") return { exitCode: null, timedOut, stillRunning: true };
  return { exitCode: end, timedOut, stillRunning: false };
}

/** As shells tell it: a signal's number counts from 128. */
export const exitCode = (code: number | null, signal: NodeJS.Signals | null): number | null =>
  code ?? (signal && 128 + constants.signals[signal]);

/** Waits until the event loop has found nothing more to read for a few turns. */
async function drained(outputs: readonly Readable[]): Promise<void> {
  let quietTurns = 0;
  let bytes = 0;
  const onData = (data: Buffer | string) => {
    quietTurns = 0;
    bytes += data.length;
  };
  for (const output of outputs) output.on("data", onData);
  while (quietTurns < 3 && bytes < PIPE_BYTES) {
    quietTurns++;
    await new Promise((resolve) => setImmediate(resolve));
  }
  for (const output of outputs) output.off("data", onData);
}
