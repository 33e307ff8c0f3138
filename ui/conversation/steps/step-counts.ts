/*
 * Counts the failures and the changed lines in a run of steps, afresh from the list on each call.
 * A result marked as an error matters to both counts: the step adds to the failures, and its edit
 * adds no lines.
 */
import type { ToolCallPart } from "@velmora/protocol/messages";
import { addedLines, lineDiff } from "../diff/line-diff.ts";
import type { StepItem, ToolStep } from "../transcript-types.ts";
import { parseBashResult } from "./command-result.ts";
import { asRecord, asString, toolResultPlainText } from "./tool-call-input.ts";

export const toolSteps = (steps: readonly StepItem[]): ToolStep[] =>
  steps.filter((step) => step.kind === "tool");

/** A command that ended badly is one failure, whether its result, its exit code or both say so. */
export const failedStepCount = (steps: readonly ToolStep[]): number =>
  steps.filter(({ call, result }) => {
    if (result?.isError) return true;
    // An exit code of 0 and a missing one are both falsy, so neither counts as a failure.
    return call.name === "Bash" && !!parseBashResult(toolResultPlainText(result)).exitCode;
  }).length;

export interface LineCounts {
  readonly added: number;
  readonly removed: number;
}

export function editLineCounts({ name, input }: ToolCallPart): LineCounts {
  const { old_string, new_string, content } = asRecord(input);
  // No old text is looked at for a write, so it removes 0 lines even if it replaced a file.
  if (name === "Write") return { added: addedLines(asString(content)).length, removed: 0 };
  if (name !== "Edit") return { added: 0, removed: 0 };
  // From "a\nb\nc" to "a\nx\ny\nc" gives 2 added and 1 removed.
  const rows = lineDiff(asString(old_string), asString(new_string));
  const count = (kind: string) => rows.filter((row) => row.kind === kind).length;
  return { added: count("add"), removed: count("remove") };
}

/** The lines that all edits among the steps changed; those that failed changed none. */
export function changedLineCounts(steps: readonly ToolStep[]): LineCounts {
  // Only an error takes a step out; an edit that has no result yet is counted already.
  const counts = steps
    .filter(({ result }) => !result?.isError)
    .map(({ call }) => editLineCounts(call));
  return {
    added: counts.reduce((sum, { added }) => sum + added, 0),
    removed: counts.reduce((sum, { removed }) => sum + removed, 0),
  };
}
