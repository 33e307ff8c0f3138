/*
 * Switches between the list of connectors and the detail of one, remembered by name. The config is
 * looked up at each render, so when the open connector is gone from the settings, the page falls
 * back to the list.
 */
import { useState } from "react";
import { useAppInfo } from "../../client/app-info.ts";
import { useMcpStatus } from "../../client/connector-queries.ts";
import { useSettings } from "../../client/settings-queries.ts";
import { AdminConnectorsList } from "./connectors/admin-connectors-list.tsx";
import { ConnectorDetail } from "./connectors/connector-detail.tsx";

/** The connectors that every session may use. */
export function AdminConnectorsPage() {
  const [open, setOpen] = useState<string>();
  const servers = useSettings().settings?.mcpServers ?? {};
  const statuses = useMcpStatus();
  const desktop = useAppInfo().data?.surface === "desktop";
  // Personal connectors are passed over, so that one of the same name doesn't lend its status.
  // Undefined until the statuses are there.
  const statusOf = (name: string) =>
    statuses?.find((status) => status.name === name && !status.personal);

  const config = open === undefined ? undefined : servers[open];
  // The `key` gives each connector a detail of its own, so no state carries over from another.
  return open !== undefined && config ? (
    <ConnectorDetail
      key={open}
      name={open}
      config={config}
      status={statusOf(open)}
      desktop={desktop}
      onBack={() => setOpen(undefined)}
    />
  ) : (
    <AdminConnectorsList servers={servers} statusOf={statusOf} desktop={desktop} onOpen={setOpen} />
  );
}
