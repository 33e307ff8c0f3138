/*
 * Shows one connector as a table row. Its state and sign-in are worked out first from the saved
 * config and the reported status, and the cells then go by these two. The button around the name
 * stretches over the whole row and opens the connector, so a control with clicks of its own has to
 * be raised above it with a z-index. The switch writes to the setting of the connector with this
 * name.
 */
import type { McpServerConfig, McpServerStatus } from "@velmora/protocol/mcp";
import { Button } from "../../../kit/button.tsx";
import { Switch } from "../../../kit/switch.tsx";
import { SettingsTableCell, SettingsTableRow } from "../../settings-table.tsx";
import { useServerSetting } from "../../use-server-setting.ts";
import { ConnectorIcon } from "./connector-icon.tsx";
import { CONNECTOR_TYPE_LABELS, connectorSignIn, connectorState } from "./connector-labels.ts";
import { ConnectorStatusLabel } from "./connector-status-label.tsx";
import { useConnectorSignIn } from "./use-connector-sign-in.ts";

interface ConnectorTableRowProps {
  name: string;
  config: McpServerConfig;
  status: McpServerStatus | undefined;
  onOpen: () => void;
}

export function ConnectorTableRow({ name, config, status, onOpen }: ConnectorTableRowProps) {
  const state = connectorState(config, status);
  const signIn = connectorSignIn(state, status);
  const { starting, start } = useConnectorSignIn(name);
  // Covers just the enabled field of this connector. The switch shows config.enabled and keeps no
  // state of its own, so its position follows the config that is passed in.
  const enabled = useServerSetting<boolean>(["mcpServers", name, "enabled"], { toast: true });
  // While a sign-in is open, the status cell speaks of that and the error is held back. Otherwise
  // the message appears under the name, cut after two lines, and in full as the button's title.
  const error = state === "error" && !signIn ? status?.error : undefined;
  return (
    <SettingsTableRow className="relative hover:bg-fill-ghost-hover">
      <SettingsTableCell className="w-full max-w-0">
        {/* Its frame is the whole row; the row's other controls lie above it. */}
        <button
          type="button"
          title={error}
          onClick={onOpen}
          className="flex max-w-full items-center gap-2.5 text-left outline-none after:absolute after:inset-0 focus-visible:after:outline-2 focus-visible:after:-outline-offset-2 focus-visible:after:outline-focus-ring"
        >
          <ConnectorIcon preset={config.preset} />
          <span className="truncate font-name">{name}</span>
        </button>
        {error && (
          <p className="mt-1 line-clamp-2 text-sm wrap-anywhere text-danger-text">{error}</p>
        )}
      </SettingsTableCell>
      <SettingsTableCell className="text-secondary">
        {CONNECTOR_TYPE_LABELS[config.type]}
      </SettingsTableCell>
      <SettingsTableCell className="text-secondary">
        {signIn === "needed" ? (
          <Button size="sm" className="z-1" loading={starting} onClick={start}>
            Sign in
          </Button>
        ) : (
          <ConnectorStatusLabel state={state} signIn={signIn} />
        )}
      </SettingsTableCell>
      <SettingsTableCell className="whitespace-nowrap text-secondary tabular-nums">
        {state === "ready" ? toolCount(status) : "—"}
      </SettingsTableCell>
      <SettingsTableCell className="text-right">
        <Switch
          aria-label={`Enable ${name}`}
          className="relative z-1 align-middle"
          checked={config.enabled}
          onCheckedChange={enabled.set}
        />
      </SettingsTableCell>
    </SettingsTableRow>
  );
}

/**
 * With 5 of 8 tools on it gives "5 of 8", with all 8 on just "8". A missing status counts as an
 * empty list and gives "0".
 */
function toolCount({ tools }: Pick<McpServerStatus, "tools"> = { tools: [] }): string {
  const on = tools.filter((tool) => tool.enabled).length;
  return on === tools.length ? String(on) : `${on} of ${tools.length}`;
}
