/*
 * Shows one saved server with its switch, its health and a menu to test or remove it. The same row
 * serves text and media servers, because it acts through the family it is given. It keeps no copy
 * of the server: after an action it invalidates the family's query, and the new state has to come
 * back in through the server prop. Its own state covers just the running check and the open
 * confirmation.
 */
import type { PersonalImageProvider } from "@velmora/protocol/images";
import type { PersonalProvider } from "@velmora/protocol/personal-providers";
import { RefreshCw, Trash2 } from "lucide-react";
import { useState } from "react";
import { applyLendingChange } from "../../client/apply-lending-change.ts";
import { pluralCount } from "../../client/plural-count.ts";
import { queryClient } from "../../client/query-client.ts";
import { toastError } from "../../client/toast-error.ts";
import { useActionError } from "../../client/use-action-error.ts";
import { ConfirmDialog } from "../../kit/confirm-dialog.tsx";
import type { IconSource } from "../../kit/icon.tsx";
import { IconTile } from "../../kit/icon-tile.tsx";
import { MenuItem, MenuSeparator } from "../../kit/menu.tsx";
import { OptionsMenu } from "../../kit/options-menu.tsx";
import { HealthDot, type ServerHealth } from "../servers/health-dot.tsx";
import { ServerRow } from "../servers/server-row.tsx";
import { withoutScheme } from "../servers/without-scheme.ts";
import type { ServerFamily } from "./personal-servers.ts";

export type PersonalServer = PersonalProvider | PersonalImageProvider;

/**
 * The type parameter ties the server to its family, so that family.enable and family.kindLabel get
 * the full type they expect.
 */
interface PersonalServerRowProps<Server extends PersonalServer> {
  server: Server;
  family: ServerFamily<Server>;
  icon: IconSource;
  /** It runs on the computer on which the person looks at it. */
  isHere: boolean;
  /** What goes with it. */
  removeText: string;
}

export function PersonalServerRow<Server extends PersonalServer>(
  props: PersonalServerRowProps<Server>,
) {
  const { server, family, icon, isHere, removeText } = props;
  const { id, name, baseUrl, deviceName, enabled, online, status } = server;
  const [checking, setChecking] = useState(false);
  const [removing, setRemoving] = useState(false);
  const { run } = useActionError({ toast: true });
  // Query keys match by prefix, so this also refreshes the search in ServersFoundHere, whose key
  // is the family's key followed by "detect".
  const readAgain = () => queryClient.invalidateQueries({ queryKey: family.queryKey });

  const enable = (on: boolean) =>
    run(async () => {
      // The switch is drawn from server.enabled, so it keeps its old position until the list is
      // read again. If this call fails, that reading is skipped and the error goes to run.
      await family.enable(server, on);
      await readAgain();
    });
  const check = async () => {
    setChecking(true);
    // Passing toastError as the second handler turns a failed refresh into a toast, so the await
    // still completes and the spinner is cleared. The list isn't read again in that case.
    await family.refresh(id).then(readAgain, toastError);
    setChecking(false);
  };
  const remove = () =>
    run(async () => {
      await family.remove(id);
      // Lending belongs to the computer that runs the server, so it is withdrawn just when that is
      // this one. It comes after the removal: if that fails, the server that is still saved keeps
      // its address lent.
      if (isHere) await applyLendingChange({ kind: "http", id, allowed: false });
      await readAgain();
    });

  return (
    <ServerRow
      tile={
        <IconTile icon={icon}>
          <HealthDot health={healthOf(server)} checking={checking} />
        </IconTile>
      }
      name={name}
      badge={family.kindLabel(server)}
      dimmed={!enabled || !online}
      details={[
        `On ${deviceName}${isHere ? " (this computer)" : ""}`,
        withoutScheme(baseUrl),
        online && status?.ok && pluralCount(status.modelCount, "model"),
        enabled && !online && "Not connected",
      ]}
      error={enabled && online && status?.ok === false ? status.error : undefined}
      switchLabel={`Use ${name}`}
      isOn={enabled}
      onSwitch={enable}
    >
      <OptionsMenu label={`${name} options`}>
        <MenuItem icon={RefreshCw} disabled={!enabled || !online} onClick={check}>
          Test connection
        </MenuItem>
        <MenuSeparator />
        <MenuItem icon={Trash2} danger onClick={() => setRemoving(true)}>
          Remove
        </MenuItem>
      </OptionsMenu>
      <ConfirmDialog
        open={removing}
        onOpenChange={setRemoving}
        title={`Remove ${name}?`}
        description={removeText}
        confirmLabel="Remove"
        onConfirm={remove}
      />
    </ServerRow>
  );
}

/**
 * The order of the checks matters, because a status can be left from an earlier check. With
 * enabled true, online false and status.ok true, the label is "Not connected" rather than
 * "Connected"; with enabled false, the other two aren't looked at.
 */
function healthOf({ enabled, online, status }: PersonalServer): ServerHealth {
  if (!enabled) return { tone: "muted", label: "Turned off" };
  if (!online) return { tone: "muted", label: "Not connected" };
  if (!status) return { tone: "muted", label: "Not checked yet" };
  return status.ok
    ? { tone: "success", label: "Connected" }
    : { tone: "danger", label: "Unreachable" };
}
