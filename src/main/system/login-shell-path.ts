import { delimiter as systemDelimiter } from "node:path";
import type { RunProgram } from "../../runtime/run-program.ts";

const MARKER = "__VELMORA_PATH__";
const MOST_MS = 5000;

/** Where the person's own shell finds programs; null when it doesn't say. */
export async function loginShellPath(
  env: NodeJS.ProcessEnv,
  platform: string,
  run: RunProgram,
): Promise<string | null> {
  if (platform === "win32") return null;
  const shell = env.SHELL || (platform === "darwin" ? "/bin/zsh" : "/bin/sh");
  // Greetings of the person's profile may stand before and after it.
  const command = `printf '%s%s%s' ${MARKER} "$PATH" ${MARKER}`;
  const answer = await run(shell, ["-ilc", command], { env, timeoutMs: MOST_MS }).catch(() => null);
  return answer?.stdout.split(MARKER, 3)[1] || null;
}

/** Both lists as one, in which each folder stands where it came first; null when there are none. */
export function mergePaths(
  first: string | null,
  rest: string | undefined,
  delimiter: string = systemDelimiter,
): string | null {
  const folders = [first, rest].flatMap((list) => list?.split(delimiter) ?? []);
  return [...new Set(folders.filter((folder) => folder !== ""))].join(delimiter) || null;
}
