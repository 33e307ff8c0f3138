import { useQuery } from "@tanstack/react-query";
import { desktopBridge } from "../../../client/platform.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { ClaudeCodeImportForm } from "./claude-code-import-form.tsx";
import { connectorImportEntry } from "./imported-connector.ts";
import { lendConnector, refreshPersonalConnectors } from "./personal-connector-actions.ts";

interface PersonalClaudeCodeImportProps {
  taken: ReadonlySet<string>;
  onDone: () => void;
}

/** Makes this computer's Claude Code servers the person's own connectors; stands in a dialog. */
export function PersonalClaudeCodeImport({ taken, onDone }: PersonalClaudeCodeImportProps) {
  const found = useQuery({
    queryKey: ["connectors.import"],
    queryFn: async () => {
      // The server may read this computer's files for a short while from now on.
      await desktopBridge?.lending?.allowImport();
      return rpcClient.call("connectors.import", {});
    },
    staleTime: 0,
    retry: false,
    gcTime: 0,
  });
  return (
    <ClaudeCodeImportForm
      found={found}
      taken={taken}
      personal
      save={async (entry) =>
        lendConnector(await rpcClient.call("connectors.save", connectorImportEntry(entry)))
      }
      refresh={refreshPersonalConnectors}
      onDone={onDone}
    />
  );
}
