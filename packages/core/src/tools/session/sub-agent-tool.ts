import { escapeTags } from "@velmora/protocol/tags";
import { z } from "zod";
import {
  type AgentTool,
  type ToolCallContext,
  type ToolDescribeContext,
  type ToolOutput,
  textOutput,
} from "../agent-tool.ts";
import { defineTool } from "../define-tool.ts";
import { descriptionLines } from "../description-lines.ts";

/** The kind of sub-agent that is always there. */
export const GENERAL_PURPOSE = "general-purpose";

export interface DelegatedTask {
  readonly description: string;
  readonly prompt: string;
  readonly subagentType: string;
  readonly background: boolean;
}

/** Answers the sub-agent's report, or at once when it works in the background. */
export type Delegate = (
  parentId: string,
  call: Pick<ToolCallContext, "messageId" | "callId">,
  task: DelegatedTask,
  signal: AbortSignal,
) => Promise<ToolOutput>;

export interface SubAgentType {
  readonly name: string;
  readonly description: string;
}

const Input = z.object({
  description: z
    .string()
    .min(1)
    .max(80)
    .describe("A label of 3 to 5 words for the task, shown to the person."),
  prompt: z
    .string()
    .min(1)
    .max(50_000)
    .describe("The complete, self-contained brief for the sub-agent."),
  subagent_type: z
    .string()
    .min(1)
    .max(130)
    .describe("One of the sub-agent types listed in this description."),
  run_in_background: z
    .boolean()
    .optional()
    .describe("Return at once; the result arrives later as a note."),
});

export const createAgentTool = (
  delegate: Delegate,
  agents: readonly SubAgentType[] = [],
): AgentTool =>
  defineTool({
    name: "Agent",
    description: (context) => descriptionLines(describe(context), "", typeList(agents)),
    input: Input,
    readOnly: true,
    run: async (input, { sessionId, messageId, callId, signal }) => {
      const { description, prompt, subagent_type: subagentType } = input;
      if (prompt.trim() === "") return textOutput("The prompt is empty.", true);
      const background = input.run_in_background === true;
      const task = { description, prompt, subagentType, background };
      return delegate(sessionId, { messageId, callId }, task, signal);
    },
  });

const BUILT_IN: SubAgentType = {
  name: GENERAL_PURPOSE,
  description:
    "Any self-contained task, with your tools except asking the person questions and starting sub-agents.",
};

const typeList = (agents: readonly SubAgentType[]) =>
  descriptionLines(
    "Sub-agent types:",
    ...[BUILT_IN, ...agents].map(
      ({ name, description }) => `- ${name}: ${escapeTags(description)}`,
    ),
  );

function describe({ tier, has }: ToolDescribeContext): string {
  if (tier === "compact") {
    return descriptionLines(
      "Starts a sub-agent for a big, self-contained task, such as a search across many files.",
      "- It can't see this conversation: `prompt` must be complete and say what to find or do, and what to report.",
      "- Only its final report comes back.",
    );
  }
  const found =
    has("Glob") || has("Grep") ? "a definition that Glob or Grep finds in one call, " : "";
  return descriptionLines(
    "Hands a self-contained task to a sub-agent, which works in its own context and returns one report.",
    "- Use it when substantial, independent work really gains from running in parallel, or from a review by fresh eyes. A sub-agent repeats context and set-up, so delegating has to save more work than it adds. Use your own tools for quick tasks, and never delegate to look busy.",
    `- Not for a file that you can name, ${found}reading two files, or anything that you have already delegated.`,
    "- Agents started in one message run in parallel. Let several investigate or review at once, but make changes yourself or through one writing agent whose brief names the files it owns: two agents must never edit the same files.",
    "- The agent can't see this conversation, so `prompt` must be complete and self-contained: the goal and why, what is known or ruled out, the paths and lines that matter, whether to change files or only investigate, and what to report, at what length.",
    "- Open the brief with the project and the agent's role. It gets the project's VELMORA.md and other instruction files as you do; point it to the notes that they link and that bear on its task.",
    "- Only you see the report: tell the person what matters in it, and check edits that an agent claims before you report them as done.",
    "- `run_in_background: true` starts the agent and returns at once. Its result arrives later as a note in this conversation, which resumes for it if it has gone quiet. That suits long investigations side by side, or when you have useful work meanwhile; leave it off when your next step depends on the report. Until the note arrives you know nothing of what the agent found: don't guess, and don't wait with sleep or repeated checks. TaskStop with its task id stops an agent that is no longer needed.",
  );
}
