/*
 * Gives the model two tools for commands that run in the background: one reads new output, the
 * other stops a command. Both send the ID to the runner and pass its answer through unlessGone,
 * which turns an ID from before a restart into a plain note instead of an exception. Reading keeps
 * an offset per command in memory, so successive calls return successive parts of the output.
 */
import { RunnerErrorCode } from "@velmora/protocol/runner";
import { z } from "zod";
import { messageOf } from "../../message-of.ts";
import { isRunnerError } from "../../workspaces/runner-failure.ts";
import { type AgentTool, textOutput } from "../agent-tool.ts";
import { defineTool } from "../define-tool.ts";
import { descriptionLines } from "../description-lines.ts";
import { commandOutput } from "./command-output.ts";
import { matchingLines } from "./matching-lines.ts";
import type { BackgroundCommands, ShellFolder } from "./shell-tools.ts";

/**
 * The offsets belong to the tool made here: a second tool from this function would read the same
 * command from its start again.
 */
export function createBashOutputTool({ runner }: Pick<ShellFolder, "runner">): AgentTool {
  /** How far each command's output was read. */
  const offsets = new Map<string, number>();

  return defineTool({
    name: "BashOutput",
    description: ({ tier }) =>
      descriptionLines(
        "Reads what a background command printed since the last call, and tells whether it still runs or its exit code.",
        tier === "full" && "- filter keeps only the matching lines; the others are discarded.",
        tier === "full" && "- Don't call it again and again in a tight loop.",
      ),
    input: z.object({
      bash_id: z.string().describe("The ID that Bash returned."),
      filter: z
        .string()
        .optional()
        .describe("A regular expression; only matching lines are returned."),
    }),
    readOnly: true,
    run: async ({ bash_id: execId, filter }, { signal }) => {
      // Checked before the runner is asked, so a malformed pattern costs no output.
      const problem = filter === undefined ? undefined : invalidity(filter);
      if (problem) return textOutput(`Invalid filter: ${problem}`, true);
      const request = { execId, sinceOffset: offsets.get(execId) ?? 0 };
      const answer = await unlessGone(runner.call("shell.read", request, { signal }));
      // An error here, since there is nothing to read; KillShell answers the same case without
      // one, as the command is no longer running anyway.
      if (!answer) return textOutput(goneNote(execId), true);

      // An empty filter counts as none and returns the whole new output.
      const output = filter ? await matchingLines(answer.output, filter) : answer.output;
      if (output === undefined) {
        return textOutput("Invalid filter: it takes too long. Use a simpler one.", true);
      }
      // Moved on only once the filter has worked. After a filter that took too long, the next call
      // starts from the old offset and gets the same output again. Lines that a working filter
      // left out are passed for good.
      offsets.set(execId, answer.offset);
      const state = answer.running ? "Still running." : `Exited with code ${answer.exitCode}.`;
      const notes = answer.truncated ? ["Some output before this was dropped.", state] : [state];
      return textOutput(commandOutput(output, "(no new output)", notes));
    },
  });
}

export function createKillShellTool(
  { runner }: Pick<ShellFolder, "runner">,
  background?: BackgroundCommands,
): AgentTool {
  return defineTool({
    name: "KillShell",
    description: ({ tier }) =>
      descriptionLines(
        "Stops a background command, with the processes that it started.",
        tier === "full" &&
          "- Stop the servers that you started for a task once it is done, unless the person wants them kept.",
      ),
    input: z.object({ shell_id: z.string().describe("The ID that Bash returned.") }),
    readOnly: false,
    run: async ({ shell_id: execId }, context) => {
      const { signal } = context;
      const answer = await unlessGone(runner.call("shell.kill", { execId }, { signal }));
      if (!answer) return textOutput(goneNote(execId));
      // Told also when the command had already exited, but not when the runner doesn't know the
      // ID.
      background?.killed(context, execId);
      return textOutput(answer.killed ? `Killed ${execId}.` : `${execId} had already exited.`);
    },
  });
}

/**
 * Compiles the pattern only to get the error's message; undefined means that it is valid.
 */
function invalidity(pattern: string): string | undefined {
  try {
    new RegExp(pattern);
    return undefined;
  } catch (error) {
    return messageOf(error);
  }
}

/** Undefined for a command that this runner doesn't know. */
async function unlessGone<Answer>(answer: Promise<Answer>): Promise<Answer | undefined> {
  try {
    // The await has to stay: returning the bare promise would let its rejection pass by this
    // catch.
    return await answer;
  } catch (error) {
    // Other failures, such as a cancelled call, go on to the caller.
    if (isRunnerError(error, RunnerErrorCode.ShellRestarted)) return undefined;
    throw error;
  }
}

const goneNote = (execId: string) =>
  `${execId} isn't running: background commands stop when the app or its runner restarts, and this ID is from before that (or was never started). Start the command again if it's still needed.`;
