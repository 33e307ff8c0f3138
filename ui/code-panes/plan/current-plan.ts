/*
 * Walks the messages backwards to the newest "ExitPlanMode" call that counts, and pairs it with
 * its tool result to tell how the plan stands. Null means that no such call was found.
 */
import type { Message, ToolCallPart } from "@velmora/protocol/messages";
import { PLAN_MODE_OFF } from "@velmora/protocol/messages";
import { toolResultPlainText } from "../../conversation/steps/tool-call-input.ts";

export interface CurrentPlan {
  readonly plan: string;
  readonly status: "writing" | "waiting" | "approved" | "declined";
}

export const planStateLabels: Readonly<Record<CurrentPlan["status"], string>> = {
  writing: "Writing the plan…",
  waiting: "Waiting for your approval",
  approved: "Approved",
  declined: "Not approved",
};

/** The plan that the agent presented last, and what became of it. */
export function currentPlan(messages: readonly Message[]): CurrentPlan | null {
  for (let index = messages.length - 1; index >= 0; index--) {
    const message = messages[index];
    if (message?.role !== "assistant") continue;
    const call = message.parts.findLast(
      (part): part is ToolCallPart => part.type === "tool_call" && part.name === "ExitPlanMode",
    );
    if (!call) continue;
    const result = messages
      .slice(index)
      .flatMap(({ parts }) => parts)
      .find((part) => part.type === "tool_result" && part.callId === call.id);
    const answer = result?.type === "tool_result" ? result : undefined;
    // A call answered with the plan-mode-off text presented no plan, so the search goes on in
    // earlier messages.
    if (answer && toolResultPlainText(answer) === PLAN_MODE_OFF) continue;
    // The input may still lack its plan, and then an empty text stands in.
    const input = call.input as { plan?: unknown } | undefined;
    const plan = typeof input?.plan === "string" ? input.plan : "";
    if (answer) return { plan, status: answer.isError ? "declined" : "approved" };
    // Without an answer, an empty plan counts as still being written and any text as waiting.
    return { plan, status: plan ? "waiting" : "writing" };
  }
  return null;
}
