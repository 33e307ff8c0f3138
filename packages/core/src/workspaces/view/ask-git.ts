import type { RunnerResult } from "@velmora/protocol/runner";
import { LOOKING, withoutOwnPrograms } from "../git/git-program.ts";
import type { Workspace } from "../workspace.ts";

const GIT_TIMEOUT_MS = 15_000;

/** Runs git in the folder, only to read. Null when it couldn't run; else it may still have failed. */
export async function git(
  workspace: Workspace,
  args: readonly string[],
  timeoutMs = GIT_TIMEOUT_MS,
): Promise<RunnerResult<"proc.exec"> | null> {
  try {
    return await workspace.runner.call("proc.exec", {
      argv: ["git", ...LOOKING, "-c", "core.quotePath=false", ...args],
      cwd: workspace.root,
      timeoutMs,
      // In its own language, as readers of its messages expect.
      env: { ...(await withoutOwnPrograms(workspace)), LC_ALL: "C" },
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
