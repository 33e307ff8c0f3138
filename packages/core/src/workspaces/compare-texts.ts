import { inWorker } from "../in-worker.ts";

/** Comparing longer texts would hold everybody else up. */
const MAX_CHARS_HERE = 200_000;
const WORKER_MS = 60_000;

interface Versions {
  readonly before?: string | undefined;
  readonly after?: string | undefined;
}

/**
 * What `compare` finds in two versions of a text. For long ones the worker is started, which has to
 * answer the same; undefined when it takes too long.
 */
export async function compareTexts<Given extends Versions, Found>(
  given: Given,
  compare: (given: Given) => Found,
  worker: URL,
): Promise<Found | undefined> {
  const { before = "", after = "" } = given;
  if (before.length + after.length <= MAX_CHARS_HERE) return compare(given);
  return (await inWorker(worker, given, WORKER_MS)) as Found | undefined;
}
