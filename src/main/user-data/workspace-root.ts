import { realpath } from "node:fs/promises";
import type { RunProgram } from "../../runtime/run-program.ts";

/** The top folder of the repository that holds the folder, or else the folder itself. */
export async function workspaceRoot(folder: string, run: RunProgram): Promise<string> {
  const args = ["rev-parse", "--show-toplevel"];
  const answer = await run("git", args, { cwd: folder, timeoutMs: 5000 }).catch(() => null);
  const top = answer?.code === 0 ? answer.stdout.trim() : "";
  return await realpath(top || folder);
}
