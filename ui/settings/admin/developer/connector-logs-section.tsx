/*
 * Shows the log of one connector at a time, chosen from those in the connector status.
 * ConnectorLogsSection settles which name is shown, and ConnectorLog polls the backend for that
 * name's lines. Without a connector no log is mounted, so nothing is polled.
 */
import { useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { useMcpStatus } from "../../../client/connector-queries.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { Select } from "../../../kit/select.tsx";
import { SettingsSection } from "../../settings-section.tsx";

const POLL_MS = 2000;

export function ConnectorLogsSection() {
  const names = useMcpStatus()?.map(({ name }) => name);
  const [chosen, setChosen] = useState<string | null>(null);
  // Looks the choice up among the current names. If the chosen connector is gone, or none was
  // chosen yet, the first one shows. The choice itself is kept, so it applies again should that
  // connector return.
  const name = names?.find((known) => known === chosen) ?? names?.[0];
  return (
    <SettingsSection
      id="developer.connectorLogs"
      title="Connector logs"
      description="What each connector printed, and its connections and failures. Credentials are masked."
    >
      {names?.length === 0 && <p className="text-muted">No connectors yet.</p>}
      {names && name !== undefined && (
        <>
          <Select
            variant="field"
            aria-label="Connector"
            options={names.map((known) => ({ value: known, label: known }))}
            value={name}
            onValueChange={setChosen}
          />
          <ConnectorLog name={name} />
        </>
      )}
    </SettingsSection>
  );
}

function ConnectorLog({ name }: { name: string }) {
  const { data } = useQuery({
    queryKey: ["developer", "logs", name],
    // The name is part of the query key, so one connector's lines never show under another. A
    // failed call isn't retried, as the next poll comes two seconds later anyway.
    queryFn: () => rpcClient.call("mcp.logs", { name }),
    refetchInterval: POLL_MS,
    retry: false,
  });
  return (
    <section
      aria-label={`Log of ${name}`}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must scroll by keyboard too.
      tabIndex={0}
      className="h-60 overflow-auto rounded-lg border border-border bg-code-background px-3 py-2.5 font-mono text-sm whitespace-pre-wrap wrap-anywhere"
    >
      {data?.lines.join("\n") || "Nothing logged yet."}
    </section>
  );
}
