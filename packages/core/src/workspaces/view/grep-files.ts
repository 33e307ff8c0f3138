/*
 * Searches a workspace's files for literal text through its runner and turns each `path:line:text`
 * line of the answer into a match, with the path relative to the root.
 */
import { cutText } from "../../cut-text.ts";
import type { Workspace } from "../workspace.ts";
import { relativePath } from "./relative-path.ts";

const GREP_LIMIT = 300;
const MATCH_CHARS = 500;

export interface GrepMatch {
  readonly path: string;
  readonly line: number;
  readonly text: string;
}

/** Finds the text as typed; only a query with a capital letter tells letter cases apart. */
export async function grepFiles(
  workspace: Workspace,
  query: string,
): Promise<{ matches: GrepMatch[]; truncated: boolean }> {
  const { lines = [], truncated } = await workspace.runner.call("fs.grep", {
    pattern: query.replace(/[\\^$.|?*+()[\]{}]/g, "\\$&"),
    outputMode: "content",
    lineNumbers: true,
    caseInsensitive: query === query.toLowerCase(),
    headLimit: GREP_LIMIT,
  });
  const matches = lines.flatMap((found) => {
    // The path ends at the first colon that digits and another colon follow, so `C:\a.ts:12:x`
    // gives `C:\a.ts`, 12 and `x`. Lines of another shape are dropped.
    const [, path, line, text = ""] = /^(.*?):(\d+):(.*)$/s.exec(found) ?? [];
    if (path === undefined) return [];
    return [
      { path: relativePath(workspace, path), line: Number(line), text: cutText(text, MATCH_CHARS) },
    ];
  });
  // Raw lines count here, so exactly 300 are reported as cut off too.
  return { matches, truncated: truncated || lines.length >= GREP_LIMIT };
}
