/*
 * Shows a dialog that reads the servers set up for Claude Code and passes them to
 * ClaudeCodeImportForm. The inner component owns the query and supplies the form's save function,
 * which sends each picked entry through extractConnectorSecrets inside saveConnector. When the
 * form is done it calls onDone, which closes the dialog through onOpenChange.
 */
import { useQuery } from "@tanstack/react-query";
import { rpcClient } from "../../../client/rpc-client.ts";
import { Dialog, DialogRoot } from "../../../kit/dialog.tsx";
import { ClaudeCodeImportForm } from "./claude-code-import-form.tsx";
import { extractConnectorSecrets } from "./imported-connector.ts";
import { refreshConnectorQueries, saveConnector } from "./save-connector.ts";

interface ClaudeCodeImportDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /**
   * Connector names already in use; the form leaves entries with these names out of the import.
   */
  taken: ReadonlySet<string>;
}

/** Makes Claude Code's servers connectors for everybody. Needs a new `key` at each opening. */
export function ClaudeCodeImportDialog(props: ClaudeCodeImportDialogProps) {
  const { open, onOpenChange, taken } = props;
  return (
    <DialogRoot open={open} onOpenChange={onOpenChange}>
      <Dialog
        title="Import from Claude Code"
        description="Connectors from Claude Code’s ~/.claude.json and the .mcp.json files in your folders on this computer. Credentials written into them move to the secret store."
      >
        <ClaudeCodeImport taken={taken} onDone={() => onOpenChange(false)} />
      </Dialog>
    </DialogRoot>
  );
}

function ClaudeCodeImport({ taken, onDone }: { taken: ReadonlySet<string>; onDone: () => void }) {
  // With staleTime 0 a result counts as old at once, so mounting again reads anew. Without retries
  // a failure shows immediately.
  const found = useQuery({
    queryKey: ["mcp.import"],
    queryFn: () => rpcClient.call("mcp.import", {}),
    staleTime: 0,
    retry: false,
  });
  return (
    <ClaudeCodeImportForm
      found={found}
      taken={taken}
      save={(entry) =>
        saveConnector(entry.name, (secrets) => extractConnectorSecrets(entry, secrets))
      }
      refresh={refreshConnectorQueries}
      onDone={onDone}
    />
  );
}
