import { codeOf } from "../../code-of.ts";
import { messageOf } from "../../message-of.ts";
import type { RemoteShell } from "./remote-shell.ts";
import { type ProgramRun, runProgram } from "./run-program.ts";
import { SshError } from "./ssh-error.ts";

export const TIMEOUT_MS = 30_000;

export interface RemoteRunOptions {
  readonly input?: string | Uint8Array;
  readonly timeoutMs?: number;
}

/** Parts what the command prints from what the person's own start files greet them with. */
const ANSWER = "--velmora-answer--";

/** Runs one command on another machine; fails with an `SshError` when the local program is missing. */
export async function remoteRun(
  shell: RemoteShell,
  command: string,
  { input, timeoutMs = shell.timeoutMs ?? TIMEOUT_MS }: RemoteRunOptions = {},
): Promise<ProgramRun> {
  const { env } = shell;
  try {
    const args = [...shell.args, `echo ${ANSWER}; ${command}`];
    const run = await runProgram(shell.command, args, { env, input, timeoutMs });
    const [greeting, ...answer] = run.stdout.split(`${ANSWER}\n`);
    return { ...run, stdout: answer.length > 0 ? answer.join(`${ANSWER}\n`) : (greeting ?? "") };
  } catch (error) {
    throw new SshError(startFailure(shell.command, error), { cause: error });
  }
}

/** Why a program that leads to another machine didn’t start, in a sentence for people. */
export function startFailure(command: string, error: unknown): string {
  const program = command.replace(/^.*[/\\]/, "").replace(/\.exe$/i, "");
  if (codeOf(error) === "ENOENT" && program === "gh") {
    return "Codespaces need the GitHub CLI (gh) on this computer. Install it from https://cli.github.com (on a Mac: brew install gh), then try again. You don’t need to sign in to it: Velmora uses the token you connected.";
  }
  if (codeOf(error) === "ENOENT" && program === "ssh") {
    return "This computer has no ssh command. Install OpenSSH (it comes with macOS and Linux; on Windows turn on the OpenSSH Client feature), then try again.";
  }
  return `Can't run ${command}: ${messageOf(error)}`;
}
