import type { RunnerResult } from "@velmora/protocol/runner";
import { gitOptions, withoutFilters } from "../git/git-program.ts";
import type { Workspace } from "../workspace.ts";

const GIT_TIMEOUT_MS = 15_000;

/** Runs git in the folder, only to read. Null when it couldn't run; else it may still have failed. */
export async function git(
  workspace: Workspace,
  args: readonly string[],
  timeoutMs = GIT_TIMEOUT_MS,
): Promise<RunnerResult<"proc.exec"> | null> {
  // Without optional locks, a look at the repository never makes the agent's own git command fail.
  const options = ["--no-optional-locks", ...gitOptions(workspace), "-c", "core.quotePath=false"];
  try {
    return await workspace.runner.call("proc.exec", {
      argv: ["git", ...options, ...args],
      cwd: workspace.root,
      timeoutMs,
      env: await withoutFilters(workspace),
    });
  } catch {
    return null;
  }
}

/** What git answers in one line; null when it fails or has nothing to say. */
export async function gitLine(
  workspace: Workspace,
  args: readonly string[],
): Promise<string | null> {
  const answer = await git(workspace, args);
  return answer?.exitCode === 0 ? answer.stdout.trim() || null : null;
}
