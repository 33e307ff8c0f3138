/*
 * Lists the models of a summary with their tokens, in compact form, and their share of all tokens
 * as a percentage and a bar. The rows keep the order in which the summary has them.
 */
import type { StatsSummary } from "@velmora/protocol/usage";
import { ProgressBar } from "../../kit/progress-bar.tsx";
import { compactNumberFormat } from "./compact-number-format.ts";
import { useModelDisplayName } from "./use-model-display-name.ts";

export function StatsModels({ stats: { models, tokens } }: { stats: StatsSummary }) {
  const nameOf = useModelDisplayName();
  if (models.length === 0) return <p className="text-muted">No tokens used in this period.</p>;
  return (
    <ul aria-label="Tokens by model" className="flex flex-col gap-2.5">
      {models.map((model) => {
        // A fraction, not a percentage: 250 of 1,000 tokens give 0.25, shown as 25%. The lower
        // bound of 1 keeps a total of zero from making this NaN. The bar is hidden from screen
        // readers, as the number says the same.
        const share = model.tokens / Math.max(tokens, 1);
        return (
          <li key={model.ref}>
            <div className="mb-1 flex items-baseline gap-3">
              <span className="min-w-0 flex-1 truncate">{nameOf(model.ref)}</span>
              <span className="text-secondary text-sm tabular-nums">
                {compactNumberFormat.format(model.tokens)}
              </span>
              <span className="w-9 text-right text-muted text-sm tabular-nums">
                {Math.round(share * 100)}%
              </span>
            </div>
            <ProgressBar aria-hidden value={share} />
          </li>
        );
      })}
    </ul>
  );
}
