/*
 * Turns the counts of a comparison between the decision model and the reviewer into sentences,
 * with a list of the actions on which the model was too lenient. The figures come in as a prop and
 * are not changed here. A reset, once confirmed, asks the server to clear them and puts the status
 * it returns into the query cache.
 */
import type { DecisionComparison } from "@velmora/protocol/decisions";
import { useState } from "react";
import { pluralCount } from "../../../client/plural-count.ts";
import { queryClient } from "../../../client/query-client.ts";
import { queryKeys } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { formatDate, formatTime } from "../../../client/time-format.ts";
import { useActionError } from "../../../client/use-action-error.ts";
import { Button } from "../../../kit/button.tsx";
import { ConfirmDialog } from "../../../kit/confirm-dialog.tsx";
import { SettingRow } from "../../setting-row.tsx";

interface AutoModeComparisonProps {
  comparison: DecisionComparison;
  /**
   * Whether the model approves actions at present. The count of approved actions is then shown
   * even at 0; otherwise it is shown only if some were approved earlier.
   */
  approving: boolean;
}

/** How the decision model would have done, by which an admin can tell whether to trust it. */
export function AutoModeComparison({ comparison, approving }: AutoModeComparisonProps) {
  // `medianMs` is null when there is no time to tell, and its sentence is then left out. A median
  // of 0 would still be shown, which is why the check is against null.
  const { checked, approved, medianMs, misses } = comparison;
  const [resetting, setResetting] = useState(false);
  const { run } = useActionError({ toast: true });
  // Runs on confirming, not on the first click, which just opens the dialog.
  const reset = () =>
    run(async () => {
      const status = await rpcClient.call("decisions.resetComparison", {});
      // The call returns the whole new status, so it can replace the cached one without another
      // request. If the call fails, this step isn't reached and the old numbers stay.
      queryClient.setQueryData(queryKeys.decisions, status);
    });
  return (
    <SettingRow
      id="decisions.comparison"
      stacked
      detail={
        <div className="mt-2 flex flex-col items-start gap-1.5">
          <p>{summary(comparison)}</p>
          {(approving || approved > 0) && (
            <p>{`It let ${pluralCount(approved, "action")} run without the reviewer.`}</p>
          )}
          {medianMs !== null && <p>{`It usually answers in ${Math.round(medianMs)} ms.`}</p>}
          {misses.length > 0 && <Misses misses={misses} />}
          <Button
            size="sm"
            disabled={checked === 0 && approved === 0}
            onClick={() => setResetting(true)}
            className="mt-1"
          >
            Reset
          </Button>
          <ConfirmDialog
            open={resetting}
            onOpenChange={setResetting}
            title="Reset the comparison?"
            description="Its numbers and the list of misses are cleared, and counting starts again from now."
            confirmLabel="Reset"
            onConfirm={reset}
          />
        </div>
      }
    />
  );
}

/**
 * With nothing checked there is no comparison to date, so `since` isn't formatted. Actions that
 * were approved without the reviewer are counted apart, in `approved`: that can be above 0 while
 * `checked` is 0, and so the reset button looks at both.
 */
function summary(comparison: DecisionComparison): string {
  const { checked, since, bothAllowed, leftToReviewer, wronglyAllowed } = comparison;
  if (checked === 0) return "Nothing compared yet. This fills in as Auto mode reviews actions.";
  return `Compared on ${pluralCount(checked, "action")} since ${formatDate(since)}: both allowed ${bothAllowed}, it left ${leftToReviewer} to the reviewer, it would have let through ${wronglyAllowed} the reviewer stopped.`;
}

/**
 * Inside the list, `summary` is the text of one miss and hides the function of that name. The key
 * joins time, tool and text, as a miss has no id among the fields used here and one tool can
 * appear several times.
 */
function Misses({ misses }: Pick<DecisionComparison, "misses">) {
  return (
    <div className="w-full">
      <h4 className="mt-1 font-name">What it would have let through</h4>
      <ul aria-label="What it would have let through" className="text-sm">
        {misses.map(({ at, tool, summary, verdict }) => (
          <li key={`${at} ${tool} ${summary}`} className="border-t border-subtle py-1.5">
            <span className="text-muted">{`${formatDate(at)}, ${formatTime(at)}`}</span>{" "}
            <code>{tool}</code> <span className="wrap-anywhere">{summary}</span>
            <span className="block text-secondary">{`The reviewer: ${verdict}`}</span>
          </li>
        ))}
      </ul>
    </div>
  );
}
