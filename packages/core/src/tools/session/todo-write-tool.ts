import type { Todo } from "@velmora/protocol/domain";
import { z } from "zod";
import { type AgentTool, type ToolDescribeContext, textOutput } from "../agent-tool.ts";
import { defineTool } from "../define-tool.ts";
import { descriptionLines } from "../description-lines.ts";

const Input = z.object({
  todos: z
    .array(
      z.object({
        content: z
          .string()
          .min(1)
          .max(300)
          .describe('What to do, in the imperative ("Run the tests").'),
        status: z.enum(["pending", "in_progress", "completed"]),
        activeForm: z
          .string()
          .max(300)
          .optional()
          .describe('The same step while it is under way ("Running the tests").'),
      }),
    )
    .max(50),
});

export const createTodoWriteTool = (
  save: (sessionId: string, todos: Todo[]) => Promise<void>,
): AgentTool =>
  defineTool({
    name: "TodoWrite",
    description: describe,
    input: Input,
    compactExample: {
      todos: [{ content: "<step>", activeForm: "<doing the step>", status: "in_progress" }],
    },
    readOnly: false,
    run: async ({ todos }, { sessionId, emit }) => {
      await save(sessionId, todos);
      emit({ type: "todos", todos });
      const open = todos.filter(({ status }) => status !== "completed").length;
      return textOutput(
        open > 0
          ? `Task list updated: ${open} of ${todos.length} open. Keep it current as you work.`
          : "Task list updated: everything is done.",
      );
    },
  });

function describe({ tier, mode, has }: ToolDescribeContext): string {
  if (tier === "compact") {
    return descriptionLines(
      "Sets the task list the person sees: only your own work, none of theirs. Send it whole each time.",
      "- One item `in_progress`; mark each `completed` once done.",
    );
  }
  const tracks = has("Agent") ? " (one per track while sub-agents work on several at once)" : "";
  return descriptionLines(
    "Keeps the task list of this session, which the person watches while you work.",
    "- Use it for work with three or more distinct steps, for several requests in one message, or for a plan that was just approved. Skip it for one small change or a question.",
    "- Send the whole list every time. Each item has its `content` in the imperative, an `activeForm` in the continuous form that is shown while it is under way, and a `status`.",
    `- Keep exactly one item \`in_progress\` while you work${tracks}, and mark an item \`completed\` as soon as it is done, not in batches.`,
    "- Completed means really done: not with failing tests, not half-built, not blocked. Leave a blocked item open and add one that describes what blocks it.",
    "- Add follow-up work that you find on the way, and remove items that are no longer needed.",
    "- List only your own work, never an item for the person, such as testing, approving, deciding or installing something: say in your message what you need from them.",
    mode === "work" && "- Make the last item a check of what you deliver.",
  );
}
