import { inWorker } from "../../in-worker.ts";
import { unifiedDiff } from "../line-diff.ts";

/** Comparing longer texts would hold everybody else up. */
const MAX_CHARS_HERE = 200_000;
const WORKER_MS = 60_000;

/** The unified diff of one file; an absent text means that there was or is no file. */
export async function fileDiff(
  path: string,
  before: string | undefined,
  after: string | undefined,
): Promise<string> {
  const chars = (before?.length ?? 0) + (after?.length ?? 0);
  if (chars <= MAX_CHARS_HERE || before === after) return unifiedDiff(path, before, after);
  const program = new URL("./file-diff-worker.ts", import.meta.url);
  const diff = await inWorker(program, { path, before, after }, WORKER_MS);
  if (typeof diff !== "string") throw new Error(`Comparing ${path} took too long.`);
  return diff;
}
