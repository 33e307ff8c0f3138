import { AUTO_CHECK_QUESTIONS, actionSummary, quickAllows } from "../../decisions/auto-check.ts";
import type { JudgedCall } from "../../permissions/permission-decision.ts";
import type { ReviewVerdict } from "../../permissions/review-verdict.ts";
import type { ToolServices } from "../tool-services.ts";

/** How long an action waits for a decision model before the reviewer is asked. */
const QUICK_CHECK_MS = 4_000;
const COMPARE_MS = 30_000;

type Decisions = ToolServices["decisions"];

/** What a decision model says of an action, beside or before the reviewer. */
export interface QuickCheck {
  /** The action may run; nobody else is asked. */
  readonly approved: boolean;
  readonly answer: ReturnType<Decisions["service"]["ask"]>;
}

/** Null when admins want no such check, or nothing can answer it. */
export async function quickCheck(
  { service, uses }: Decisions,
  input: string,
  signal: AbortSignal,
): Promise<QuickCheck | null> {
  const { autoMode } = uses();
  if (autoMode === "off" || !service.ready()) return null;
  const answer = service.ask(input, AUTO_CHECK_QUESTIONS, {
    purpose: "Auto mode",
    priority: "urgent",
    timeoutMs: autoMode === "approve" ? QUICK_CHECK_MS : COMPARE_MS,
    signal,
  });
  if (autoMode === "compare") return { approved: false, answer };
  const result = await answer;
  const approved = quickAllows(result);
  if (approved && result) service.approvedOne(result.ms);
  return { approved, answer };
}

/** Counts how the check did against the reviewer, once its answer is there. */
export async function compareWithReviewer(
  { service }: Decisions,
  { answer }: QuickCheck,
  call: JudgedCall,
  verdict: ReviewVerdict,
): Promise<void> {
  const result = await answer;
  if (!result) return;
  const reason = "reason" in verdict && verdict.reason ? `: ${verdict.reason}` : "";
  service.compared({
    wouldAllow: quickAllows(result),
    reviewerAllowed: verdict.decision === "allow",
    reviewerVerdict: verdict.decision.toUpperCase() + reason,
    tool: call.name,
    summary: actionSummary(call),
    ms: result.ms,
  });
}
