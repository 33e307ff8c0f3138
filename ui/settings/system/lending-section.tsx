/*
 * Shows what the server may use on this computer and lets the person change it. Home and scratch
 * are switches, while ssh hosts, connectors and http servers are lists from which entries can only
 * be removed here. Each edit becomes a LendingChange that goes through one shared action, so its
 * error shows at every row of the section.
 */
import type { LendingChange } from "@velmora/protocol/lending-change";
import { applyLendingChange } from "../../client/apply-lending-change.ts";
import { urlHost } from "../../client/url-host.ts";
import { useActionError } from "../../client/use-action-error.ts";
import { useDesktopConnection } from "../../client/use-desktop-connection.ts";
import { useDeviceLending } from "../../client/use-device-lending.ts";
import { usePersonalImageProviders } from "../../client/use-personal-image-providers.ts";
import { Switch } from "../../kit/switch.tsx";
import { RemovableList } from "../removable-list.tsx";
import { SettingRow } from "../setting-row.tsx";
import { SettingsSection } from "../settings-section.tsx";

/**
 * The names that lends is asked about. They differ from the stored ones in one case: "mcp" has its
 * entries in allowed.connectors, and its changes have the kind "connector".
 */
const services = ["scratch", "ssh", "mcp", "http", "home"];

/** What the server may use on this computer. Things are added where they are first used. */
export function LendingSection() {
  const { server, allowed, lends } = useDeviceLending();
  const { data: connection } = useDesktopConnection();
  const { data: mediaServers = [] } = usePersonalImageProviders();
  const { error, run } = useActionError();
  // One lent service is enough to show the section; each row then tests its own. The return stands
  // below the hooks because React needs the same hooks to run on each render.
  if (!server || !allowed || !services.some(lends)) return null;

  // A removal is a change with allowed set to false. For a connector only the id is at hand in
  // onRemove, so the other fields are sent blank.
  const change = (lending: LendingChange) => run(() => applyLendingChange(lending));
  // Gives undefined while the providers are loading or when none has this id. The label of an http
  // entry then drops the name with its separator and shows the base URL alone.
  const nameOf = (id: string) => mediaServers.find((provider) => provider.id === id)?.name;
  // The || also catches an empty host, so the title then reads "What the server can do here".
  const host = urlHost(connection?.serverUrl) || "the server";

  return (
    <SettingsSection title={`What ${host} can do here`}>
      {(["home", "scratch"] as const).filter(lends).map((kind) => (
        <SettingRow
          key={kind}
          id={kind === "home" ? "system.lendHome" : "system.lendScratch"}
          error={error}
        >
          {(label) => (
            <Switch
              {...label}
              checked={allowed[kind]}
              onCheckedChange={(on) => change({ kind, allowed: on })}
            />
          )}
        </SettingRow>
      ))}
      {lends("ssh") && (
        <SettingRow id="system.lendSsh" error={error} stacked>
          <RemovableList
            items={allowed.ssh.map((ssh) => ({ id: ssh, label: ssh }))}
            onRemove={(ssh) => change({ kind: "ssh", host: ssh, allowed: false })}
          />
        </SettingRow>
      )}
      {lends("mcp") && (
        <SettingRow id="system.lendConnectors" error={error} stacked>
          <RemovableList
            items={allowed.connectors.map(({ id, name }) => ({ id, label: name || id }))}
            onRemove={(id) =>
              change({ kind: "connector", id, name: "", args: [], envKeys: [], allowed: false })
            }
          />
        </SettingRow>
      )}
      {lends("http") && (
        <SettingRow id="system.lendHttp" error={error} stacked>
          <RemovableList
            items={allowed.http.map(({ id, baseUrl }) => ({
              id,
              label: [nameOf(id), baseUrl].filter(Boolean).join(" · "),
            }))}
            onRemove={(id) => change({ kind: "http", id, allowed: false })}
          />
        </SettingRow>
      )}
    </SettingsSection>
  );
}
