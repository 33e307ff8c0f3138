import { once } from "node:events";
import { Worker } from "node:worker_threads";

const MAX_MEMORY_MB = 1_024;

/**
 * The first message of a worker that is started for one task, or undefined when it takes longer than
 * the limit. For work on outside text, which may be made to take years.
 */
export async function inWorker(
  program: URL,
  workerData: unknown,
  limitMs: number,
  /** What the worker takes over instead of a copy, so that it is gone here. */
  handedOver: readonly ArrayBuffer[] = [],
): Promise<unknown> {
  const resourceLimits = { maxOldGenerationSizeMb: MAX_MEMORY_MB };
  const worker = new Worker(program, {
    workerData,
    resourceLimits,
    transferList: [...handedOver],
  });
  const timeUp = AbortSignal.timeout(limitMs);
  try {
    const [answer] = await once(worker, "message", { signal: timeUp });
    return answer;
  } catch (error) {
    if (timeUp.aborted) return undefined;
    throw error;
  } finally {
    await worker.terminate();
  }
}
