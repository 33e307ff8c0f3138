/*
 * Ends plan mode by way of the person's approval. `run` checks that the session is in plan mode,
 * puts the plan to the person, and on approval switches the session to the mode that came with the
 * answer. Only then does the result tell the model to start, with a note on how its edits and
 * commands are treated in that mode. A denial leaves the mode alone and carries the feedback back
 * for another round.
 */
import { PLAN_MODE_OFF } from "@velmora/protocol/messages";
import { isPlanMode, type PermissionMode } from "@velmora/protocol/settings";
import { z } from "zod";
import { planApproved } from "../../permissions/approved-mode.ts";
import { type AgentTool, type ToolDescribeContext, textOutput } from "../agent-tool.ts";
import type { Approve } from "../approve.ts";
import { defineTool } from "../define-tool.ts";
import { descriptionLines } from "../description-lines.ts";

export interface ExitPlanModeDeps {
  /** The mode by which the session's calls are judged now. */
  readonly mode: (sessionId: string) => Promise<PermissionMode | null>;
  readonly approve: Approve;
  /**
   * Called only after an approval, with the mode that replaces plan mode.
   */
  readonly setMode: (sessionId: string, mode: PermissionMode) => Promise<void>;
}

/** What the mode that the person chose means for the model's next steps. */
const APPROVAL_NOTES = {
  auto: "Another model reviews your actions in place of the person and blocks the risky ones",
  acceptEdits: "File edits are accepted automatically",
  default: "Edits and commands still ask for approval",
} as const;

const Input = z.object({
  plan: z.string().min(1).max(20_000).describe("The implementation plan, in Markdown."),
});

export const createExitPlanModeTool = ({ mode, approve, setMode }: ExitPlanModeDeps): AgentTool =>
  defineTool({
    name: "ExitPlanMode",
    description: describe,
    input: Input,
    readOnly: false,
    run: async ({ plan }, { sessionId, callId, signal }) => {
      const current = await mode(sessionId);
      // Covers a session without a mode as well. The person isn't asked, and the result isn't
      // marked as an error.
      if (current === null || !isPlanMode(current)) return textOutput(PLAN_MODE_OFF);
      const answer = await approve(
        sessionId,
        {
          callId,
          toolName: "ExitPlanMode",
          input: { plan },
          reason: "Approve the plan to start making changes.",
          suggestedRule: "",
        },
        signal,
      );
      // Returns ahead of `setMode`, so the session is still in plan mode when the model revises
      // the plan.
      if (answer.behavior === "deny") {
        return textOutput(
          answer.message
            ? `The person wants changes to the plan: ${answer.message}\nStay in plan mode, revise the plan and present it again.`
            : "The person did not approve the plan. Stay in plan mode and ask what to change.",
          true,
        );
      }
      // An approval that names no mode falls back to `default`, in which edits and commands still
      // ask.
      const chosen = answer.mode ?? "default";
      // Awaited before the result, so the model isn't told to start while plan mode still holds.
      // If the switch throws, no approval text goes out.
      await setMode(sessionId, chosen);
      // `chosen` is the key into `APPROVAL_NOTES`, so a further mode that an approval can carry
      // needs a note there.
      return textOutput(
        `${planApproved(chosen)} ${APPROVAL_NOTES[chosen]}. Start implementing it, and keep the task list current.`,
      );
    },
  });

function describe({ tier, has }: ToolDescribeContext): string {
  if (tier === "compact") {
    return descriptionLines(
      "In plan mode, presents your plan and asks the person to approve it.",
      "- `plan`: Markdown with the files to change and how you will check the result.",
    );
  }
  // The line about AskUser is passed only when the model has that tool; otherwise `false` takes
  // its place among the arguments.
  return descriptionLines(
    "Presents your plan while plan mode is on, and asks the person to approve it. Approval switches the session to the permission mode that they choose.",
    "- Use it only after you have investigated, and only for implementation plans, never for the answer to a research question.",
    "- `plan` is Markdown: the goal, the approach, the files to change and what changes in each, existing code to reuse, and how you will verify the result.",
    has("AskUser") &&
      "- Put open questions to the person with AskUser before this call, not into the plan.",
    "- When the person declines, the result carries their feedback: revise the plan and present it again.",
  );
}
