import { type ChildProcess, type SpawnOptions, spawn } from "node:child_process";
import { once } from "node:events";
import { stat } from "node:fs/promises";
import { ioError } from "../errors.ts";
import { MARK, type Sessions } from "../sessions.ts";

export interface StartOptions {
  readonly cwd: string;
  readonly env: NodeJS.ProcessEnv;
  readonly stdio: SpawnOptions["stdio"];
}

export interface StartedProcess extends ChildProcess {
  readonly pid: number;
  /** Kills the process and everything that it started. */
  readonly killAll: () => void;
}

/** Starts a program, without a shell, as the leader of its own session. */
export async function startProcess(
  sessions: Sessions,
  argv: readonly [string, ...string[]],
  { cwd, env, stdio }: StartOptions,
): Promise<StartedProcess> {
  // The system reports a missing folder and a missing program in the same words.
  if (!(await stat(cwd)).isDirectory()) throw ioError("ENOTDIR", `'${cwd}' is not a folder`);
  const [command, ...args] = argv;
  const mark = sessions.newMark();
  const child = spawn(command, args, {
    cwd,
    env: { ...env, PWD: cwd, [MARK]: mark },
    stdio,
    detached: true,
  });
  const { pid } = child;
  if (pid === undefined) {
    const [error] = await once(child, "error").catch((error: unknown) => [error]);
    throw startError(command, error);
  }
  sessions.started(pid);
  child.once("exit", () => sessions.leaderEnded(pid));
  // The process may end before it has read everything.
  child.stdin?.on("error", () => {});
  return Object.assign(child, { pid, killAll: () => sessions.kill(pid, mark) });
}

function startError(command: string, error: unknown): unknown {
  const isMissing = error instanceof Error && "code" in error && error.code === "ENOENT";
  return isMissing ? ioError("ENOENT", `"${command}": executable file not found in PATH`) : error;
}
