import { spawn } from "node:child_process";

export interface ProgramOptions {
  /** Added to this process's own environment. */
  readonly env?: Readonly<Record<string, string>> | undefined;
  readonly input?: string | Uint8Array | undefined;
  readonly timeoutMs: number;
}

export interface ProgramRun {
  /** Null when the program was killed. */
  readonly code: number | null;
  readonly stdout: string;
  readonly stderr: string;
  readonly timedOut: boolean;
}

/** Fails only when the program can't be started. One that takes too long is killed. */
export function runProgram(
  command: string,
  args: readonly string[],
  { env, input, timeoutMs }: ProgramOptions,
): Promise<ProgramRun> {
  const { promise, resolve, reject } = Promise.withResolvers<ProgramRun>();
  const child = spawn(command, args, {
    env: { ...process.env, ...env },
    stdio: "pipe",
    windowsHide: true,
  });
  let timedOut = false;
  const timer = setTimeout(() => {
    timedOut = true;
    child.kill("SIGKILL");
    // Programs that it started may live on and hold these open.
    child.stdout.destroy();
    child.stderr.destroy();
  }, timeoutMs);

  let stdout = "";
  let stderr = "";
  child.stdout.setEncoding("utf8").on("data", (text: string) => {
    stdout += text;
  });
  child.stderr.setEncoding("utf8").on("data", (text: string) => {
    stderr += text;
  });
  child.once("error", (error) => {
    clearTimeout(timer);
    reject(error);
  });
  child.once("close", (code) => {
    clearTimeout(timer);
    resolve({ code, stdout, stderr, timedOut });
  });
  // The program may end without reading all of it; its exit code tells what that means.
  child.stdin.on("error", () => {});
  child.stdin.end(input);
  return promise;
}
