/*
 * Joins what the tool calls did and what the notices say into one capitalized sentence.
 */
import type { StepItem } from "../transcript-types.ts";
import { displayedToolCall } from "./displayed-tool-call.ts";
import type { FolderRoot } from "./file-paths.ts";
import { noticeSummaries } from "./notice-summaries.ts";
import { toolSteps } from "./step-counts.ts";
import { capitalized, summarizeToolCalls } from "./summarize-tool-calls.ts";

/** What a run of steps did, in one sentence. */
export function stepsSummaryText(
  steps: readonly StepItem[],
  root: FolderRoot,
  fallback: string,
): string {
  const calls = toolSteps(steps).map(displayedToolCall);
  const pieces = [summarizeToolCalls(calls, root), ...noticeSummaries(steps)];
  // Without the filter, a run of notices alone would begin with ", ". If nothing is left, the
  // empty string gives way to `fallback`.
  return capitalized(pieces.filter((piece) => piece !== "").join(", ")) || fallback;
}
