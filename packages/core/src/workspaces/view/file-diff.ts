import { compareTexts } from "../compare-texts.ts";
import { unifiedDiff } from "../line-diff.ts";

const worker = new URL("./file-diff-worker.ts", import.meta.url);

/** The unified diff of one file; an absent text means that there was or is no file. */
export async function fileDiff(
  path: string,
  before: string | undefined,
  after: string | undefined,
): Promise<string> {
  if (before === after) return "";
  const compare = () => unifiedDiff(path, before, after);
  const diff = await compareTexts({ path, before, after }, compare, worker);
  if (diff === undefined) throw new Error(`Comparing ${path} took too long.`);
  return diff;
}
