/*
 * Shows how web search is doing and lets an admin try it. A query polls the status every 15
 * seconds, and the text helpers turn it into sentences. The button runs a real search over RPC,
 * shows its outcome beneath the status and then refetches, so that the status needn't wait for the
 * next poll.
 */
import { useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { queryKeys } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { useActionError } from "../../../client/use-action-error.ts";
import { Button } from "../../../kit/button.tsx";
import { SettingRow } from "../../setting-row.tsx";
import { searchStatusText, specialEngineLines } from "./search-status-text.ts";

export function SearchStatusRow() {
  const {
    data: status,
    dataUpdatedAt,
    refetch,
  } = useQuery({
    queryKey: queryKeys.searchStatus,
    queryFn: () => rpcClient.call("search.status", {}),
    refetchInterval: 15_000,
  });
  const { error, run } = useActionError();
  const [running, setRunning] = useState(false);
  // Holds the sentence of the last successful test. It is cleared at the start of each test, so an
  // old success can't stand beside a new error.
  const [outcome, setOutcome] = useState<string | null>(null);

  const test = async () => {
    setRunning(true);
    setOutcome(null);
    await run(async () => {
      const { engine, ms, results } = await rpcClient.call("search.test", {});
      // One result reads "1 result"; none or several read "0 results" or "3 results".
      const count = `${results.length} result${results.length === 1 ? "" : "s"}`;
      setOutcome(`${engine} answered in ${(ms / 1000).toFixed(1)} s with ${count}.`);
    });
    setRunning(false);
    void refetch();
  };

  return (
    <SettingRow
      id="capabilities.webSearch.status"
      error={error}
      detail={
        <div className="mt-1.5 text-sm text-secondary">
          <p>{searchStatusText(status, dataUpdatedAt)}</p>
          {specialEngineLines(status, dataUpdatedAt).map((line) => (
            <p key={line}>{line}</p>
          ))}
          {outcome && <p role="status">{outcome}</p>}
        </div>
      }
    >
      <Button size="sm" loading={running} onClick={test}>
        Test search
      </Button>
    </SettingRow>
  );
}
