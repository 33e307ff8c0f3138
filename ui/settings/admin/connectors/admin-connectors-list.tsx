/*
 * Shows the configured connectors as a table, with ways to add one or import several. The servers,
 * their statuses and the opening of a connector come from the parent through props; the only state
 * here is whether the two dialogs are open. Opening a row and finishing an add both go through the
 * same callback, so a connector that was just added opens at once.
 */
import type { McpServerConfig, McpServerStatus } from "@velmora/protocol/mcp";
import { Plus } from "lucide-react";
import { useDialogState } from "../../../client/use-dialog-state.ts";
import { Button } from "../../../kit/button.tsx";
import { settingMeta } from "../../setting-meta.ts";
import { SettingsSection } from "../../settings-section.tsx";
import { SettingsTable } from "../../settings-table.tsx";
import { ClaudeCodeImportDialog } from "./claude-code-import-dialog.tsx";
import { ConnectorAddDialog } from "./connector-add-dialog.tsx";
import { ConnectorTableRow } from "./connector-table-row.tsx";

const columns = [
  { label: "Connector" },
  { label: "Type" },
  { label: "Status" },
  { label: "Tools" },
  { label: "Enabled", hidden: true },
];

/**
 * The keys of servers are the connector names, which also serve to look up a status and to open
 * one. A status may be missing, and the row then receives undefined.
 */
interface AdminConnectorsListProps {
  servers: Readonly<Record<string, McpServerConfig>>;
  statusOf: (name: string) => McpServerStatus | undefined;
  desktop: boolean;
  onOpen: (name: string) => void;
}

export function AdminConnectorsList(props: AdminConnectorsListProps) {
  const { servers, statusOf, desktop, onOpen } = props;
  // The title and description come from the setting's metadata under the same id as the section,
  // and the label names the table too.
  const { label, description } = settingMeta("connectors.list");
  const adding = useDialogState();
  // The two dialogs are siblings, so the import dialog's key gets a prefix below; without it both
  // could have the same key when their states match. A changed key remounts a dialog with fresh
  // state.
  const importing = useDialogState();
  const entries = Object.entries(servers);
  // Names already in use, handed to both dialogs. It is rebuilt on each render, so it includes a
  // connector as soon as the parent passes it in.
  const taken = new Set(Object.keys(servers));
  return (
    <SettingsSection
      id="connectors.list"
      title={label}
      description={description}
      action={
        <div className="flex flex-wrap gap-2">
          {desktop && (
            <Button size="sm" onClick={importing.show}>
              Import from Claude Code
            </Button>
          )}
          <Button size="sm" variant="primary" leadingIcon={Plus} onClick={adding.show}>
            Add connector
          </Button>
        </div>
      }
    >
      {entries.length === 0 ? (
        <p className="text-muted">
          No connectors yet. Add one to give sessions tools from other services.
        </p>
      ) : (
        <SettingsTable label={label} columns={columns}>
          {entries.map(([name, config]) => (
            <ConnectorTableRow
              key={name}
              name={name}
              config={config}
              status={statusOf(name)}
              onOpen={() => onOpen(name)}
            />
          ))}
        </SettingsTable>
      )}
      <ConnectorAddDialog
        key={adding.key}
        open={adding.open}
        onOpenChange={adding.onOpenChange}
        desktop={desktop}
        taken={taken}
        onAdded={onOpen}
      />
      <ClaudeCodeImportDialog
        key={`import ${importing.key}`}
        open={importing.open}
        onOpenChange={importing.onOpenChange}
        taken={taken}
      />
    </SettingsSection>
  );
}
