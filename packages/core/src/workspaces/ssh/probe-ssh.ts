/*
 * Tries one ssh login and reports its exit code, its error output and the questions that ssh
 * asked. The questions come by way of the askpass script, which appends them to a log that is read
 * and removed once ssh has ended. A refused login or an ssh that can't start is a result here, not
 * an exception.
 */
import { randomUUID } from "node:crypto";
import { readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import type { DeviceSshConnection, SshAnswers, SshProbe } from "@velmora/protocol/device-start";
import { askpassEnv, questionsIn } from "./askpass.ts";
import { target } from "./connection-shell.ts";
import { startFailure } from "./remote-run.ts";
import { runProgram } from "./run-program.ts";

const PROBE_MS = 25_000;
const KEPT_STDERR = 60_000;
const KEPT_PROMPTS = 20;
const LONGEST_PROMPT = 4096;

export interface SshProgram {
  readonly ssh: string;
  /** For the askpass script and what it writes. */
  readonly dir: string;
}

/** Runs a command that does nothing, to see whether ssh gets through and what it asks on the way. */
export async function probeSsh(
  { ssh, dir }: SshProgram,
  script: string | null,
  connection: DeviceSshConnection,
  answers: SshAnswers,
): Promise<SshProbe> {
  // A name of its own for each probe keeps the questions of simultaneous ones apart.
  const log = join(dir, `askpass-${randomUUID()}.log`);
  // With a script, ssh may ask, but for a password only once, and an unknown host key becomes a
  // question too. Without one it must fail instead of waiting for an answer.
  const options = script
    ? ["BatchMode=no", "NumberOfPasswordPrompts=1", "StrictHostKeyChecking=ask"]
    : ["BatchMode=yes"];
  const args = [...options, "ConnectTimeout=10"].flatMap((option) => ["-o", option]);
  const { code, stderr } = await runProgram(ssh, [...args, ...target(connection), "true"], {
    env: script ? askpassEnv(script, log, answers) : {},
    timeoutMs: PROBE_MS,
  }).catch((error) => ({ code: null, stderr: startFailure(ssh, error) }));
  const prompts = script ? questionsIn(await takeLog(log)) : [];
  // Of the errors the end is kept, where ssh tells why it gave up; of the questions the first
  // ones.
  return {
    code,
    stderr: stderr.slice(-KEPT_STDERR),
    prompts: prompts.slice(0, KEPT_PROMPTS).map((prompt) => prompt.slice(0, LONGEST_PROMPT)),
  };
}

/** Empty when ssh asked nothing. */
async function takeLog(path: string): Promise<string> {
  const log = await readFile(path, "utf8").catch(() => "");
  await rm(path, { force: true });
  return log;
}
