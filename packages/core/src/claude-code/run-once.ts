import { text } from "node:stream/consumers";
import type { Environment, StartProcess } from "./start-process.ts";

export interface RunOnceOptions {
  readonly cwd: string;
  readonly env: Environment;
  readonly timeoutMs?: number;
}

export interface ProgramOutput {
  /** Null for a program that was killed. */
  readonly code: number | null;
  readonly stdout: string;
  readonly stderr: string;
}

/** Runs a short command that reads no input. One that takes too long is killed. */
export async function runOnce(
  start: StartProcess,
  program: string,
  args: readonly string[],
  { cwd, env, timeoutMs = 20_000 }: RunOnceOptions,
): Promise<ProgramOutput> {
  const child = start(program, args, { cwd, env });
  child.stdin.on("error", () => {});
  child.stdin.end();
  const timer = setTimeout(() => child.kill(), timeoutMs);
  const closed = new Promise<number | null>((resolve, reject) => {
    child.once("error", reject);
    child.once("close", resolve);
  });
  try {
    const [code, stdout, stderr] = await Promise.all([
      closed,
      text(child.stdout),
      text(child.stderr),
    ]);
    return { code, stdout, stderr };
  } finally {
    clearTimeout(timer);
  }
}
