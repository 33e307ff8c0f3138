import { once } from "node:events";
import { Worker } from "node:worker_threads";

const MAX_MEMORY_MB = 1_024;
const LOOK_MS = 100;

export interface WorkerOptions {
  /** What the worker takes over instead of a copy, so that it is gone here. */
  readonly handedOver?: readonly ArrayBuffer[];
  /**
   * How many bytes the process may grow meanwhile. The worker's own limit leaves out the buffers into
   * which packed contents are unpacked.
   */
  readonly maxGrowth?: number;
}

/** The work would have taken more memory than it may. */
export class WorkerOutgrown extends Error {
  override readonly name = "WorkerOutgrown";
}

/**
 * The first message of a worker that is started for one task, or undefined when it takes longer than
 * the limit. For work on outside text, which may be made to take years.
 */
export async function inWorker(
  program: URL,
  workerData: unknown,
  limitMs: number,
  { handedOver = [], maxGrowth = Number.POSITIVE_INFINITY }: WorkerOptions = {},
): Promise<unknown> {
  const worker = new Worker(program, {
    workerData,
    resourceLimits: { maxOldGenerationSizeMb: MAX_MEMORY_MB },
    transferList: [...handedOver],
  });
  const timeUp = AbortSignal.timeout(limitMs);
  const outgrown = new AbortController();
  const before = process.memoryUsage.rss();
  const watch = () => {
    if (process.memoryUsage.rss() - before > maxGrowth) outgrown.abort();
  };
  const look = Number.isFinite(maxGrowth) ? setInterval(watch, LOOK_MS) : undefined;
  try {
    const signal = AbortSignal.any([timeUp, outgrown.signal]);
    const [answer] = await once(worker, "message", { signal });
    return answer;
  } catch (error) {
    if (outgrown.signal.aborted) throw new WorkerOutgrown();
    if (timeUp.aborted) return undefined;
    throw error;
  } finally {
    clearInterval(look);
    await worker.terminate();
  }
}
