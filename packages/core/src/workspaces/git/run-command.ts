import { messageOf } from "../../message-of.ts";
import type { Workspace } from "../workspace.ts";
import { gitOptions, LOOKING } from "./git-program.ts";

const TIMEOUT_MS = 60_000;
export const NETWORK_TIMEOUT_MS = 120_000;

/** Git refused. The message is a sentence for people, mostly git's own. */
export class GitError extends Error {
  override readonly name = "GitError";
}

export interface RunOptions {
  readonly timeoutMs?: number;
  readonly stdin?: string;
  /** The app only looks; nobody asked git for anything. */
  readonly looks?: boolean;
}

/** Runs a program in the folder, mostly git, and answers what it printed. Fails with a `GitError`. */
export async function run(
  workspace: Workspace,
  [program, ...args]: readonly [string, ...string[]],
  { timeoutMs = TIMEOUT_MS, stdin, looks = false }: RunOptions = {},
): Promise<string> {
  const gits = looks ? LOOKING : gitOptions(workspace);
  const options = program === "git" ? gits : [];
  const { exitCode, stdout, stderr, timedOut } = await workspace.runner
    .call("proc.exec", {
      argv: [program, ...options, ...args],
      cwd: workspace.root,
      timeoutMs,
      // Nobody could answer when git asks for a password.
      env: { GIT_TERMINAL_PROMPT: "0" },
      ...(stdin !== undefined && { stdin }),
    })
    .catch((error) => {
      throw new GitError(messageOf(error));
    });
  const name = [program, ...args.slice(afterSettings(args)).slice(0, 1)].join(" ");
  if (timedOut) throw new GitError(`${name} took too long.`);
  if (exitCode === 0) return stdout;
  const said = (stderr || stdout).trim();
  throw new GitError(said || `${name} failed (exit ${exitCode}).`);
}

/** Where git's own command stands, after "-c" and a setting, any number of times. */
function afterSettings(args: readonly string[]): number {
  let index = 0;
  while (args[index] === "-c") index += 2;
  return index;
}
