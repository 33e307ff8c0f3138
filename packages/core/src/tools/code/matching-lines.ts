import { once } from "node:events";
import { Worker } from "node:worker_threads";

const MATCHING_MS = 5_000;

/**
 * The lines in which a model's regular expression finds something. Some expressions would take
 * years: they run beside everybody else's work and are given up in time, which answers undefined.
 */
export async function matchingLines(
  text: string,
  pattern: string,
  limitMs = MATCHING_MS,
): Promise<string | undefined> {
  const worker = new Worker(new URL("./matching-lines-worker.ts", import.meta.url), {
    workerData: { text, pattern },
  });
  const timeUp = AbortSignal.timeout(limitMs);
  try {
    const [lines] = await once(worker, "message", { signal: timeUp });
    return String(lines);
  } catch (error) {
    if (timeUp.aborted) return undefined;
    throw error;
  } finally {
    await worker.terminate();
  }
}
