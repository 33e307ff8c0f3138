import { inWorker } from "../../in-worker.ts";

const MATCHING_MS = 5_000;

/** The lines in which a regular expression finds something; undefined when it takes too long. */
export async function matchingLines(
  text: string,
  pattern: string,
  limitMs = MATCHING_MS,
): Promise<string | undefined> {
  const program = new URL("./matching-lines-worker.ts", import.meta.url);
  const lines = await inWorker(program, { text, pattern }, limitMs);
  return typeof lines === "string" ? lines : undefined;
}
