/*
 * Shows a model's context size and, below it, a label whose tooltip explains the size. The label
 * appears once the server reported a calculation or the provider has a budget; without either
 * there is nothing to explain.
 */
import type { ModelInfo } from "@velmora/protocol/models";
import { formatContextSize } from "../../../client/model-capability-text.ts";
import { Tooltip } from "../../../kit/tooltip.tsx";
import { calculationStateLabel, contextCalculationNote } from "./context-calculation.ts";

interface ModelContextProps {
  model: ModelInfo;
  /** What an admin set in place of what was found. */
  override: number | undefined;
  hasBudget: boolean;
}

/** How much a model can read at once, and how that came about. */
export function ModelContext({ model, override, hasBudget }: ModelContextProps) {
  // The tooltip gives this length, while the cell prefers a calculated one. With 32768 calculated
  // and an override of 8192, the cell formats 32768 and the note 8192.
  const set = override ?? model.contextLength;
  return (
    <>
      <span className="block tabular-nums">
        {formatContextSize(model.calculatedContextLength ?? set)}
      </span>
      {(model.calculation || hasBudget) && (
        <Tooltip
          content={
            <span className="block max-w-72 whitespace-normal">
              {contextCalculationNote(model, formatContextSize(set))}
            </span>
          }
        >
          <button
            type="button"
            className="cursor-help rounded-xs text-left text-sm text-muted underline decoration-dotted underline-offset-2"
          >
            {calculationStateLabel(model)}
          </button>
        </Tooltip>
      )}
    </>
  );
}
