/*
 * Manages the connectors of the signed-in person, on a web surface only. The list comes from one
 * query and the live states from another source; the two are joined by name for each row. Adding,
 * editing and importing each have a dialog with its own state, and all three get the set of names
 * in use. A change of preferences on the server refetches the list, so edits show up without a
 * reload.
 */
import { useQuery } from "@tanstack/react-query";
import type { PersonalConnector } from "@velmora/protocol/mcp";
import { Plus } from "lucide-react";
import { useEffect } from "react";
import { useAppInfo } from "../../client/app-info.ts";
import { useMcpStatus } from "../../client/connector-queries.ts";
import { queryClient } from "../../client/query-client.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useDeviceLending } from "../../client/use-device-lending.ts";
import { useDialogState } from "../../client/use-dialog-state.ts";
import { Button } from "../../kit/button.tsx";
import { Dialog, DialogRoot } from "../../kit/dialog.tsx";
import { SettingsSection } from "../settings-section.tsx";
import { SettingsTable } from "../settings-table.tsx";
import { PersonalClaudeCodeImport } from "./connectors/personal-claude-code-import.tsx";
import { PERSONAL_CONNECTORS_KEY } from "./connectors/personal-connector-actions.ts";
import { PersonalConnectorAddDialog } from "./connectors/personal-connector-add-dialog.tsx";
import { ConnectorForm } from "./connectors/personal-connector-form.tsx";
import { PersonalConnectorRow } from "./connectors/personal-connector-row.tsx";
import { useDialogRequest } from "./providers/use-dialog-request.ts";

/** Connectors that only the person uses. A desktop app's own backend has no others' to tell them from. */
export function ConnectorsSettings() {
  // While the app info is loading the surface is unknown, so nothing is rendered until it is known
  // to be "web".
  const isServer = useAppInfo().data?.surface === "web";
  return isServer ? <YourConnectors /> : null;
}

/**
 * The last two columns are marked hidden but still carry a label, so they keep a name.
 */
const columns = [
  { label: "Connector" },
  { label: "Type" },
  { label: "Status" },
  { label: "Enabled", hidden: true },
  { label: "Actions", hidden: true },
];

function YourConnectors() {
  const { data: views } = usePersonalConnectors();
  // Shared connectors are dropped before the rows look for a status by name; otherwise a shared
  // one with the same name could be matched to a personal one.
  const statuses = useMcpStatus()?.filter(({ personal }) => personal);
  const { lends, allowed } = useDeviceLending();
  // Whether this device lends itself for "mcp". It decides if the import button is shown, and the
  // rows and both forms receive it too.
  const here = lends("mcp");
  const adding = useDialogState();
  const importing = useDialogState();
  // Unlike the other two dialogs, this one carries a request: the connector whose row was clicked,
  // which gives the title and fills the form.
  const editing = useDialogRequest<PersonalConnector>();
  // Names from the list of personal connectors, empty until it has loaded. While editing, the
  // connector's own name is in here as well, so the form has to tell it apart by the existing
  // connector.
  const taken = new Set(views?.map(({ connector }) => connector.name));
  // Merges the ids of both allowed lists, so a row needs one lookup whichever list its connector
  // is in. With nothing allowed, or before that is known, the set is empty and each row gets
  // false.
  const lent = new Set(
    [...(allowed?.connectors ?? []), ...(allowed?.http ?? [])].map(({ id }) => id),
  );

  // The dialogs' content is keyed by the dialog state, so a changed key mounts a fresh form and
  // drops what was typed before. Each form closes its own dialog through onDone.
  return (
    <SettingsSection
      title="Your connectors"
      description="Connectors only you use, with your own keys. One that runs a program runs it on your computer, in the Velmora desktop app signed in here."
      action={
        <div className="flex flex-wrap gap-2">
          {here && (
            <Button size="sm" onClick={importing.show}>
              Import from Claude Code
            </Button>
          )}
          <Button size="sm" variant="primary" leadingIcon={Plus} onClick={adding.show}>
            Add your own
          </Button>
        </div>
      }
    >
      {views?.length === 0 && (
        <p className="text-muted">
          None yet. Add one to use tools from a service only you connect to.
        </p>
      )}
      {views && views.length > 0 && (
        <SettingsTable label="Your connectors" columns={columns}>
          {views.map((view) => (
            <PersonalConnectorRow
              key={view.connector.id}
              view={view}
              status={statuses?.find(({ name }) => name === view.connector.name)}
              here={here}
              allowedHere={lent.has(view.connector.id)}
              onEdit={() => editing.show(view.connector)}
            />
          ))}
        </SettingsTable>
      )}
      <DialogRoot open={adding.open} onOpenChange={adding.onOpenChange}>
        <PersonalConnectorAddDialog
          key={adding.key}
          here={here}
          taken={taken}
          onDone={() => adding.onOpenChange(false)}
        />
      </DialogRoot>
      <DialogRoot open={editing.open} onOpenChange={editing.onOpenChange}>
        <Dialog title={`Edit ${editing.request?.name}`}>
          <ConnectorForm
            key={editing.key}
            existing={editing.request}
            here={here}
            taken={taken}
            onDone={() => editing.onOpenChange(false)}
          />
        </Dialog>
      </DialogRoot>
      <DialogRoot open={importing.open} onOpenChange={importing.onOpenChange}>
        <Dialog
          title="Import from Claude Code"
          description="Connectors from Claude Code’s ~/.claude.json and the .mcp.json files in your folders on this computer. They become yours, their keys kept encrypted on the server; the ones that run a program run here."
        >
          <PersonalClaudeCodeImport
            key={importing.key}
            taken={taken}
            onDone={() => importing.onOpenChange(false)}
          />
        </Dialog>
      </DialogRoot>
    </SettingsSection>
  );
}

/**
 * Keeps the query and the subscription together, so whoever reads the list also gets its updates.
 */
function usePersonalConnectors() {
  // The value returned by the subscription is handed to React as the effect's cleanup, and the
  // empty dependency list subscribes once per mount.
  useEffect(
    () =>
      rpcClient.on("prefs.changed", () => {
        // Any change of preferences marks the list as stale, even one that has nothing to do with
        // connectors; that costs a fetch but misses no change.
        void queryClient.invalidateQueries({ queryKey: PERSONAL_CONNECTORS_KEY });
      }),
    [],
  );
  return useQuery({
    queryKey: PERSONAL_CONNECTORS_KEY,
    queryFn: () => rpcClient.call("connectors.list", {}),
  });
}
