/*
 * Draws the share of the prompt budget that a project's files take up, with a warning when some of
 * them are left out.
 */
import { TriangleAlert } from "lucide-react";
import { formatContextSize } from "../../client/model-capability-text.ts";
import { Icon } from "../../kit/icon.tsx";
import { ProgressBar } from "../../kit/progress-bar.tsx";
import type { ProjectBudget } from "./project-files.ts";

/** How much of a prompt the project's files take, and whether all of them fit. */
export function PromptBudgetMeter({ total, budget, overBudget }: ProjectBudget) {
  // This count decides the warning, not the ratio. `total` includes the files that were left out,
  // so the bar's value can pass 1: 150 tokens against a budget of 100 gives 1.5. Files without
  // readable text add nothing to either.
  const leftOut = overBudget.size;
  return (
    <div className="flex flex-col gap-1.5 text-muted text-sm">
      <p className="flex justify-between gap-2">
        <span>Prompt budget</span>
        <span className="tabular-nums">
          {`${formatContextSize(total)} / ${formatContextSize(budget)} tokens`}
        </span>
      </p>
      <ProgressBar
        aria-label="Project files in the prompt budget"
        value={total / budget}
        tone={leftOut > 0 ? "warning" : "default"}
      />
      {leftOut > 0 && (
        <p className="flex gap-1.5 text-warning-text">
          <Icon icon={TriangleAlert} className="mt-px size-3.5" />
          {leftOut === 1
            ? "1 file doesn’t fit the budget and is left out of new chats."
            : `${leftOut} files don’t fit the budget and are left out of new chats.`}
        </p>
      )}
    </div>
  );
}
