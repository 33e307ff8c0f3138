import type { HookCommand, PermissionMode } from "@velmora/protocol/settings";
import { cutText } from "../cut-text.ts";
import { messageOf } from "../message-of.ts";
import type { Workspace } from "../workspaces/workspace.ts";
import { type HookAnswer, type HookPermission, parseOutput } from "./hook-answer.ts";
import type { HookEvent } from "./hooks-for.ts";

/** What commands read on their standard input. The order of the fields is part of the format. */
export interface HookInput {
  readonly session_id: string;
  readonly cwd: string;
  readonly hook_event_name: HookEvent;
  readonly permission_mode: PermissionMode;
  /** More, by event. */
  readonly [field: string]: unknown;
}

/** What all commands of a moment say together. */
export interface HookOutcome extends Omit<HookAnswer, "error"> {
  readonly errors: readonly string[];
}

export type HookFolder = Pick<Workspace, "os" | "root"> & {
  readonly runner: Pick<Workspace["runner"], "call">;
};

const DEFAULT_TIMEOUT_S = 60;
const MAX_CONTEXT_CHARS = 10_000;
/** An exit code by which a command blocks the moment. */
const BLOCKED = 2;

/** Runs the commands side by side, in the folder and on its machine. Never fails. */
export async function runHooks(
  folder: HookFolder,
  commands: readonly HookCommand[],
  input: HookInput,
  signal?: AbortSignal,
): Promise<HookOutcome> {
  return merged(await Promise.all(commands.map((hook) => runOne(folder, hook, input, signal))));
}

async function runOne(
  { os, root, runner }: HookFolder,
  { command, timeout = DEFAULT_TIMEOUT_S }: HookCommand,
  input: HookInput,
  signal: AbortSignal | undefined,
): Promise<HookAnswer> {
  const call = {
    argv: commandLine(os, command),
    cwd: root,
    env: { CLAUDE_PROJECT_DIR: root, VELMORA_PROJECT_DIR: root },
    stdin: JSON.stringify(input),
    timeoutMs: timeout * 1_000,
  };
  const { exitCode, stdout, stderr, timedOut } = await runner
    .call("proc.exec", call, { signal })
    .catch((error) => ({ exitCode: -1, stdout: "", stderr: messageOf(error), timedOut: false }));
  // Whoever stopped the reply isn't told that its commands ended early.
  if (signal?.aborted) return {};
  if (timedOut) return { error: `Hook timed out after ${timeout}s: ${command}` };

  const complaint = stderr.trim();
  if (exitCode === BLOCKED) return { block: complaint || `Blocked by hook: ${command}` };
  if (exitCode !== 0) {
    const failure = `Hook failed (exit ${exitCode ?? -1}): ${command}`;
    return { error: complaint ? `${failure}\n${complaint}` : failure };
  }
  return parseOutput(input.hook_event_name, stdout.trim());
}

function commandLine(os: string, command: string): [string, ...string[]] {
  return os === "windows"
    ? ["powershell", "-NoProfile", "-NonInteractive", "-Command", command]
    : ["/bin/sh", "-c", command];
}

const STRENGTH: Readonly<Record<HookPermission, number>> = { allow: 1, ask: 2, deny: 3 };

/** In the order of the commands, whichever of them ended first. */
function merged(answers: readonly HookAnswer[]): HookOutcome {
  const all = (field: "block" | "context" | "error") =>
    answers.flatMap((answer) => answer[field] ?? []);
  const permissions = answers.flatMap(({ permission }) => permission ?? []);
  const [permission] = permissions.toSorted((a, b) => STRENGTH[b] - STRENGTH[a]);
  const updatedInput = answers.find((answer) => answer.updatedInput)?.updatedInput;
  const stop = answers.find((answer) => answer.stop !== undefined)?.stop;
  const blocks = all("block");
  const contexts = all("context");
  return {
    ...(blocks.length > 0 && { block: blocks.join("\n") }),
    ...(permission && { permission }),
    ...(updatedInput && { updatedInput }),
    ...(contexts.length > 0 && { context: cutText(contexts.join("\n"), MAX_CONTEXT_CHARS) }),
    ...(stop !== undefined && { stop }),
    errors: all("error"),
  };
}
