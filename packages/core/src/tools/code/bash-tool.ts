/*
 * Runs shell commands for the model through the workspace's runner. Each call first gets the shell
 * of its session, then goes to start, which returns an ID at once, or to run, which waits for the
 * end and streams output meanwhile. The shell's folder is tracked through shellPlace and
 * shellMoved, so that the model hears when a command has changed it. Timeouts are rounded and
 * capped by limited on both ways.
 */
import { randomUUID } from "node:crypto";
import type { RunnerResult } from "@velmora/protocol/runner";
import {
  COMMAND_NO_OUTPUT,
  COMMAND_TIMED_OUT,
  exitCodeSentence,
  startedInBackground,
} from "@velmora/protocol/tool-texts";
import { z } from "zod";
import {
  type AgentTool,
  type ToolCallContext,
  type ToolOutput,
  textOutput,
} from "../agent-tool.ts";
import { defineTool } from "../define-tool.ts";
import { modelText } from "../model-text.ts";
import { commandOutput } from "./command-output.ts";
import { describeBash } from "./describe-bash.ts";
import { shellMoved, shellPlace } from "./shell-places.ts";
import type { BackgroundCommands, ShellFolder } from "./shell-tools.ts";

const DEFAULT_TIMEOUT_MS = 120_000;
const MAX_TIMEOUT_MS = 600_000;
/** Of one command; it runs on when it prints more. */
const MAX_STREAMED_CHARS = 1_000_000;

const Input = z.object({
  command: z.string().describe("The command to run."),
  timeout: z
    .number()
    .min(1)
    .optional()
    .describe(
      `Milliseconds before the command is stopped (default ${DEFAULT_TIMEOUT_MS}, at most ${MAX_TIMEOUT_MS}).`,
    ),
  run_in_background: z
    .boolean()
    .optional()
    .describe(
      "Start the command and return at once with an ID for BashOutput and KillShell. For servers and watchers.",
    ),
  description: z
    .string()
    .optional()
    .describe(
      "What the command achieves, in 5 to 10 words and the active voice. The person sees it; don't repeat the command.",
    ),
});
type Input = z.infer<typeof Input>;

/**
 * The variant of the runner's answer for a command that was waited for, told apart by its output;
 * a background start has an execId instead.
 */
type Ended = Extract<RunnerResult<"shell.exec">, { readonly output: string }>;

export function createBashTool(workspace: ShellFolder, background?: BackgroundCommands): AgentTool {
  const { runner, root } = workspace;

  async function start(
    shellId: string,
    { timeout, description, ...input }: Input,
    context: ToolCallContext,
  ): Promise<ToolOutput> {
    const { signal } = context;
    const command = modelText(input.command);
    // No default here: a background command without a timeout is sent without one, while run falls
    // back to 120,000 ms.
    const timeoutMs = timeout === undefined ? undefined : limited(timeout);
    const request = { shellId, command, background: true, timeoutMs };
    const answer = await runner.call("shell.exec", request, { signal });
    if (!("execId" in answer)) throw new Error("The runner didn't start it in the background.");
    const { execId } = answer;
    background?.started(context, { execId, command, ...(description && { description }) });
    return textOutput(
      `${startedInBackground(execId)}\nRead its output with BashOutput and stop it with KillShell.`,
    );
  }

  async function run(
    shellId: string,
    { command, timeout = DEFAULT_TIMEOUT_MS }: Input,
    context: ToolCallContext,
  ): Promise<ToolOutput> {
    const { signal } = context;
    const timeoutMs = limited(timeout);
    // Chosen here, to know the command's output before the runner answers.
    const execId = randomUUID();
    // Listening begins before the command is sent, or its first output could be missed.
    const stopStreaming = streamOutput(execId, context);
    try {
      const request = { shellId, command: modelText(command), timeoutMs, execId };
      const ended = await runner.call("shell.exec", request, { signal });
      if (!("output" in ended)) throw new Error("The runner started it in the background.");
      // Any exit code but 0 is an error to the model, even where it only means "nothing found", as
      // with grep.
      const isError = ended.timedOut || ended.exitCode !== 0;
      const notes = notesOn(shellId, ended, timeoutMs);
      return textOutput(commandOutput(ended.output, COMMAND_NO_OUTPUT, notes), isError);
    } catch (error) {
      // Without an answer there is no folder to record, so the shell's place is given as null, for
      // a stopped command as for a failed call.
      shellMoved(workspace, shellId, null);
      // Only a cancelled call becomes an output; other failures are thrown on.
      if (!signal.aborted) throw error;
      return textOutput("The command was stopped before it finished.", true);
    } finally {
      // Runs on success, failure and cancelling alike, so that no listener outlives its command.
      stopStreaming();
    }
  }

  function streamOutput(execId: string, { messageId, callId, emit }: ToolCallContext) {
    let streamed = 0;
    return runner.on("shell.output", ({ execId: from, chunk: text }) => {
      // The event carries output of other commands too, hence the check of the ID. The limit is
      // tested before the chunk is added, so the last one passes whole: at 999,990 characters a
      // chunk of 100 is still sent.
      if (from !== execId || streamed >= MAX_STREAMED_CHARS) return;
      streamed += text.length;
      emit({ type: "tool_output", messageId, callId, text });
    });
  }

  function notesOn(shellId: string, ended: Ended, timeoutMs: number): string[] {
    const notes = [outcome(ended, timeoutMs / 1000)];
    if (ended.truncated) notes.push("The output was too long; its middle was dropped.");
    // Compared before shellMoved reports the new folder, since the note depends on the earlier
    // one. A shell without a known place is taken to be at the root.
    if (ended.cwd !== (shellPlace(workspace, shellId) ?? root)) {
      notes.push(`Working directory is now ${ended.cwd}.`);
    }
    shellMoved(workspace, shellId, ended.cwd);
    return notes;
  }

  return defineTool({
    name: "Bash",
    description: describeBash,
    input: Input,
    compactExample: { command: "<command>", description: "<what it does>" },
    readOnly: false,
    run: async (input, context) => {
      const shellId = await workspace.shellFor(context.sessionId);
      // Both functions take the same arguments; a missing flag means waiting for the command.
      const carryOut = input.run_in_background ? start : run;
      return carryOut(shellId, input, context);
    },
  });
}

/**
 * 1500.4 becomes 1500, and 900,000 becomes 600,000. The lower bound of 1 comes from the input
 * schema.
 */
const limited = (timeout: number) => Math.min(Math.round(timeout), MAX_TIMEOUT_MS);

function outcome({ stillRunning, timedOut, exitCode }: Ended, seconds: number): string {
  // Comes before timedOut, so that a command that outlived its kill isn't reported as simply
  // killed.
  if (stillRunning) {
    return `${COMMAND_TIMED_OUT} after ${seconds}s and killed, but it hadn't exited a few seconds later: something in the system holds it, such as a network volume or a permission prompt. Don't run it again as it is; narrow it down (fewer folders, a -maxdepth).`;
  }
  if (timedOut) return `${COMMAND_TIMED_OUT} after ${seconds}s; the command was killed.`;
  return exitCodeSentence(exitCode);
}
