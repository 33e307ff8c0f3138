import { z } from "zod";
import { type AgentTool, type ToolDescribeContext, textOutput } from "../agent-tool.ts";
import { defineTool } from "../define-tool.ts";
import { descriptionLines } from "../description-lines.ts";

export interface TaskStopDeps {
  /** The ids of the conversation's background tasks that still run. */
  readonly running: (sessionId: string) => Promise<readonly string[]>;
  /** Null when there is no such task. */
  readonly stop: (sessionId: string, taskId: string) => Promise<StoppedTask | null>;
}

export interface StoppedTask {
  readonly title: string;
  readonly wasRunning: boolean;
}

const Input = z.object({
  task_id: z.string().optional(),
  task_ids: z.array(z.string()).optional(),
  all: z.boolean().optional(),
});

export const createTaskStopTool = ({ running, stop }: TaskStopDeps): AgentTool =>
  defineTool({
    name: "TaskStop",
    description: describe,
    input: Input,
    readOnly: false,
    run: async ({ task_id: one = "", task_ids: several = [], all = false }, { sessionId }) => {
      const atWork = await running(sessionId);
      const named = [one, ...several].map((id) => id.trim()).filter((id) => id !== "");
      const ids = [...new Set(all ? [...atWork, ...named] : named)];
      if (ids.length === 0) {
        return all
          ? textOutput("No background task is running.")
          : textOutput(
              "Name the task to stop with `task_id` or `task_ids`, or pass `all: true` to stop every running one.",
              true,
            );
      }
      const tasks = await Promise.all(ids.map((id) => stop(sessionId, id)));
      const others = atWork.length > 0 ? `Running: ${atWork.join(", ")}.` : "None is running.";
      const lines = tasks.map((task, index) =>
        task ? outcome(task) : `There is no background task ${ids[index]}. ${others}`,
      );
      const allUnknown = tasks.every((task) => task === null);
      return textOutput(lines.join("\n"), allUnknown);
    },
  });

const outcome = ({ title, wasRunning }: StoppedTask) =>
  wasRunning ? `Stopped ${title}.` : `${title} had already ended.`;

function describe({ tier, has }: ToolDescribeContext): string {
  if (tier === "compact") {
    return "Stops background tasks by ID: one (`task_id`), several (`task_ids`) or every running one (`all`).";
  }
  const bash = has("Bash");
  const commands = bash ? "commands started with Bash's `run_in_background`, " : "";
  const commandId = bash ? "a command's id such as `exec-3`, or " : "";
  const server = bash ? "a dev server once the task is done, " : "";
  return descriptionLines(
    `Stops background tasks of this conversation: ${commands}sub-agents started with the Agent tool's \`run_in_background\`, and loops.`,
    `- \`task_id\` is the id that the start reported, for example ${commandId}a sub-agent's task id. \`task_ids\` takes several at once, and \`all: true\` stops every task that still runs, in one call rather than one for each.`,
    `- Use it for work that is no longer needed: ${server}sub-agents whose question was answered another way, or everything when the person says to stop the background work. A sub-agent that is stopped sends no report.`,
  );
}
