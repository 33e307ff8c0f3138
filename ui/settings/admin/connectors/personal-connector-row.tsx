/*
 * Shows one of a person's own connectors as a table row, with its state, a switch and a menu. The
 * actions that call the server go through one wrapper that reports a failure as a toast and then
 * refreshes the list, so the row follows what the server holds and keeps no copy of its own. What
 * the menu offers depends on whether this computer can lend and whether the connector uses
 * sign-in.
 */
import type { McpServerStatus, PersonalConnectorView } from "@velmora/protocol/mcp";
import { Laptop, LogIn, Pencil, Trash2 } from "lucide-react";
import { isPrivateHost } from "../../../client/is-private-host.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { toastError } from "../../../client/toast-error.ts";
import { useDialogState } from "../../../client/use-dialog-state.ts";
import { ConfirmDialog } from "../../../kit/confirm-dialog.tsx";
import { MenuItem, MenuSeparator } from "../../../kit/menu.tsx";
import { OptionsMenu } from "../../../kit/options-menu.tsx";
import { Spinner } from "../../../kit/spinner.tsx";
import { Switch } from "../../../kit/switch.tsx";
import { SettingsTableCell, SettingsTableRow } from "../../settings-table.tsx";
import { CONNECTOR_TYPE_LABELS, connectorTarget } from "./connector-labels.ts";
import {
  lendConnector,
  refreshPersonalConnectors,
  signInPersonalConnector,
  stopLending,
} from "./personal-connector-actions.ts";
import { connectorInputFromSaved, personalConnectorStatus } from "./personal-connector-status.ts";

interface PersonalConnectorRowProps {
  view: PersonalConnectorView;
  /**
   * Undefined until there is a status; an enabled connector without a name clash then reads
   * "Connecting".
   */
  status: McpServerStatus | undefined;
  /** This computer can lend connectors to the server. */
  here: boolean;
  /** It lends this one. */
  allowedHere: boolean;
  onEdit: () => void;
}

export function PersonalConnectorRow(props: PersonalConnectorRowProps) {
  const { view, status, here, allowedHere, onEdit } = props;
  const { connector } = view;
  const { id, name, type, url, enabled, auth } = connector;
  const removing = useDialogState();
  const { text, error } = personalConnectorStatus(view, status);
  const target = connectorTarget(connector);
  const isProgram = type === "stdio";
  // A program can be lent wherever it is defined, but a URL only if its host is private; a public
  // address gets no such menu item.
  const canLend = isProgram || (url !== undefined && isPrivateHost(url));

  // Refreshes after a failure too, because an action of two steps may have done the first: lending
  // can succeed and the test after it fail. The failure is caught here, so callers needn't handle
  // it.
  const act = async (action: () => Promise<unknown>) => {
    try {
      await action();
    } catch (failure) {
      toastError(failure);
    }
    refreshPersonalConnectors();
  };
  // Sends the whole connector, with null for each variable and header so that the stored values
  // stay. `enabled` has to come after the spread, or the old state would overwrite the new one.
  const enable = (on: boolean) =>
    act(() =>
      rpcClient.call("connectors.save", { ...connectorInputFromSaved(connector), enabled: on }),
    );
  // Lends first, so that the test runs with this computer already offering the connector; if
  // lending fails, there is no test.
  const lend = () =>
    act(async () => {
      await lendConnector(connector);
      await rpcClient.call("connectors.test", { id });
    });
  // The server goes first: if it refuses, the throw skips `stopLending`, and a connector that
  // still exists keeps its computer. A computer that doesn't lend this one has nothing to stop.
  const remove = () =>
    act(async () => {
      await rpcClient.call("connectors.remove", { id });
      if (here && allowedHere) await stopLending(connector);
    });

  return (
    <SettingsTableRow>
      <SettingsTableCell className="w-full max-w-0">
        <span className="block truncate font-name">{name}</span>
        <span title={target} className="block truncate font-mono text-sm text-muted">
          {target}
        </span>
        {error && (
          <span title={error} className="block text-sm wrap-anywhere text-danger-text">
            {error}
          </span>
        )}
      </SettingsTableCell>
      <SettingsTableCell className="text-secondary">
        {CONNECTOR_TYPE_LABELS[type]}
      </SettingsTableCell>
      <SettingsTableCell className="text-secondary">
        <span className="inline-flex items-center gap-2 whitespace-nowrap">
          {text === "Connecting" && <Spinner className="text-muted [&_svg]:size-3.5" />}
          {text}
        </span>
      </SettingsTableCell>
      <SettingsTableCell className="pr-1">
        <Switch
          aria-label={`Enable ${name}`}
          className="align-middle"
          checked={enabled}
          onCheckedChange={enable}
        />
      </SettingsTableCell>
      <SettingsTableCell className="pl-1 text-right">
        <OptionsMenu label={`${name} options`}>
          <MenuItem icon={Pencil} onClick={onEdit}>
            Edit
          </MenuItem>
          {here && canLend && (
            <MenuItem icon={Laptop} onClick={lend}>
              {isProgram ? "Run on this computer" : "Reach through this computer"}
            </MenuItem>
          )}
          {auth && (
            <MenuItem icon={LogIn} onClick={() => act(() => signInPersonalConnector(id))}>
              Sign in
            </MenuItem>
          )}
          <MenuSeparator />
          <MenuItem icon={Trash2} danger onClick={removing.show}>
            Remove
          </MenuItem>
        </OptionsMenu>
        <ConfirmDialog
          open={removing.open}
          onOpenChange={removing.onOpenChange}
          title={`Remove ${name}?`}
          description="Its tools leave your conversations, and the server forgets its keys and sign-in."
          confirmLabel="Remove"
          onConfirm={remove}
        />
      </SettingsTableCell>
    </SettingsTableRow>
  );
}
