import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import type { Readable } from "node:stream";

export interface ProgramOptions {
  readonly env?: NodeJS.ProcessEnv;
  readonly cwd?: string;
  readonly input?: string;
  readonly timeoutMs?: number;
}

export interface ProgramResult {
  /** Null when it was killed, as after its time. */
  readonly code: number | null;
  readonly stdout: string;
  readonly stderr: string;
}

/** Runs a program without a shell and without a console window. Fails when it can't be started. */
export type RunProgram = (
  file: string,
  args: readonly string[],
  options?: ProgramOptions,
) => Promise<ProgramResult>;

/**
 * The program gets a session of its own. So an interactive shell can't take the terminal that the app
 * was started in, and its own children end with it when its time is up.
 */
export const runProgram: RunProgram = async (file, args, options = {}) => {
  const { env, cwd, input = "", timeoutMs } = options;
  const detached = process.platform !== "win32";
  const program = spawn(file, args, { env, cwd, detached, windowsHide: true });
  const [stdout, stderr] = [textOf(program.stdout), textOf(program.stderr)];
  // It may end without having read anything.
  program.stdin.on("error", () => {});
  program.stdin.end(input);
  const timer = timeoutMs ? setTimeout(() => endAll(program), timeoutMs) : undefined;
  try {
    const [code] = await once(program, "close");
    return { code, stdout: stdout(), stderr: stderr() };
  } finally {
    clearTimeout(timer);
  }
};

/** Collects what has arrived, which counts even when the stream is cut off. */
function textOf(stream: Readable): () => string {
  const pieces: Buffer[] = [];
  stream.on("data", (piece: Buffer) => pieces.push(piece));
  return () => Buffer.concat(pieces).toString();
}

function endAll(program: ChildProcess): void {
  try {
    if (process.platform === "win32") program.kill();
    else if (program.pid) process.kill(-program.pid, "SIGKILL");
  } catch {
    // They have just ended.
  }
  // A program that left the session may hold them open for as long as it likes.
  program.stdout?.destroy();
  program.stderr?.destroy();
}
