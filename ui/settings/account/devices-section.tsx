/*
 * Shows the devices of the account in a table and lets the person remove those not marked as
 * current. The rows come from useAccountList, and removals go through the change function of the
 * same hook, so reading and writing share one query key. DevicesSection picks between the empty
 * text and the table, and hands each DeviceRow a callback already bound to its device.
 */
import type { DeviceSummary } from "@velmora/protocol/accounts";
import { Trash2 } from "lucide-react";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { formatDate, formatRelativeTime } from "../../client/time-format.ts";
import { Badge } from "../../kit/badge.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { settingMeta } from "../setting-meta.ts";
import { SettingsSection } from "../settings-section.tsx";
import { SettingsTable, SettingsTableCell, SettingsTableRow } from "../settings-table.tsx";
import { useAccountList } from "./use-account-list.ts";

/**
 * Looked up by the platform string of a device. One without an entry here is shown as its raw
 * string, so a new platform still gets a readable cell.
 */
export const PLATFORM_LABELS: Readonly<Record<string, string>> = {
  darwin: "macOS",
  win32: "Windows",
  linux: "Linux",
  "chrome-extension": "Velmora for Chrome",
  "firefox-extension": "Velmora for Firefox",
};

/**
 * The order must match the cells that DeviceRow renders, since nothing else ties a heading to its
 * cell.
 */
const columns = [
  { label: "Name" },
  { label: "Platform" },
  { label: "Added" },
  { label: "Last seen" },
  { label: "Actions", hidden: true },
];

export function DevicesSection() {
  const { label: title, description } = settingMeta("account.devices");
  // Until the list has loaded, devices is undefined: the table then shows without rows, and the
  // empty text waits for a list known to have length 0.
  const { data: devices, change } = useAccountList(queryKeys.devices, () =>
    rpcClient.call("account.devices", {}),
  );
  // The call is passed as a function, so it is change that starts it.
  const remove = ({ id }: DeviceSummary) =>
    change(() => rpcClient.call("account.removeDevice", { id }));
  return (
    <SettingsSection id="account.devices" title={title} description={description}>
      {devices?.length === 0 ? (
        <p className="text-muted">
          No devices yet. The Velmora desktop app adds the computer it runs on when you sign in
          there, and Velmora for Chrome or Firefox adds its browser when you sign in to this server
          from it.
        </p>
      ) : (
        <SettingsTable label={title} columns={columns}>
          {devices?.map((device) => (
            <DeviceRow key={device.id} device={device} onRemove={() => remove(device)} />
          ))}
        </SettingsTable>
      )}
    </SettingsSection>
  );
}

function DeviceRow({ device, onRemove }: { device: DeviceSummary; onRemove: () => void }) {
  const { name, platform, createdAt, lastSeenAt, current, online } = device;
  // True for "chrome-extension", false for "darwin". It only alters the label of the button; the
  // removal call is the same for both.
  const signsOut = platform.endsWith("-extension");
  return (
    <SettingsTableRow>
      <SettingsTableCell>
        <span className="flex items-center gap-2">
          {name}
          {current && <Badge>This computer</Badge>}
        </span>
      </SettingsTableCell>
      <SettingsTableCell className="text-secondary">
        {PLATFORM_LABELS[platform] ?? platform}
      </SettingsTableCell>
      <SettingsTableCell className="text-secondary">{formatDate(createdAt)}</SettingsTableCell>
      <SettingsTableCell className="text-secondary">
        {online ? (
          <span className="flex items-center gap-1.5">
            <span className="size-1.5 rounded-full bg-success" />
            Online
          </span>
        ) : (
          formatRelativeTime(lastSeenAt)
        )}
      </SettingsTableCell>
      <SettingsTableCell className="text-right">
        {!current && (
          <IconButton
            icon={Trash2}
            label={signsOut ? `Remove ${name} and sign it out` : `Remove ${name}`}
            onClick={onRemove}
          />
        )}
      </SettingsTableCell>
    </SettingsTableRow>
  );
}
