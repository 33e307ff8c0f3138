/*
 * Starts programs through Node's spawn, where env replaces the environment of this process instead
 * of adding to it, and keys with an undefined value are left out.
 */
import { type ChildProcessWithoutNullStreams, spawn } from "node:child_process";

export type Environment = Readonly<Record<string, string | undefined>>;

/** Starts a program with its three standard streams as pipes. */
export type StartProcess = (
  program: string,
  args: readonly string[],
  options: { readonly cwd: string; readonly env: Environment },
) => ChildProcessWithoutNullStreams;

export const startProcess: StartProcess = (program, args, { cwd, env }) =>
  spawn(program, args, { cwd, env: { ...env }, stdio: "pipe", windowsHide: true });
