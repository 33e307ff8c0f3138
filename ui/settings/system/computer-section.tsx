/*
 * Shows whether the app opens at login, where its data folder is, and a button for diagnostics.
 * The facts come from the desktop bridge through a query. The login switch writes the bridge's
 * answer into that same cache entry, so it moves only after the answer has come.
 */
import { useQuery } from "@tanstack/react-query";
import { desktopBridge, platform } from "../../client/platform.ts";
import { queryClient } from "../../client/query-client.ts";
import { useActionError } from "../../client/use-action-error.ts";
import { Button } from "../../kit/button.tsx";
import { CopyDiagnosticsButton } from "../../kit/copy-diagnostics-button.tsx";
import { Switch } from "../../kit/switch.tsx";
import { SettingRow } from "../setting-row.tsx";
import { SettingsSection } from "../settings-section.tsx";

const key = ["desktop", "system"];
const showFolder = { darwin: "Show in Finder", win32: "Show in Explorer", linux: "Show in folder" };

export function ComputerSection() {
  const { data: system } = useQuery({
    queryKey: key,
    // A query function must not resolve to undefined in TanStack Query, so a missing bridge gives
    // null, which leaves the switch off and disabled.
    queryFn: () => desktopBridge?.system.get() ?? null,
  });
  // Two separate action errors keep a failed switch from being reported at the folder row.
  const launch = useActionError();
  const folder = useActionError();

  const setOpenAtLogin = (on: boolean) =>
    launch.run(async () => {
      // The operating system may have refused: what it says is what holds.
      const openAtLogin = await desktopBridge?.system.setOpenAtLogin(on);
      // The spread keeps the data folder in the entry. If the call above rejects, this line isn't
      // reached and the cache keeps its earlier value.
      queryClient.setQueryData(key, { ...system, openAtLogin });
    });

  return (
    <SettingsSection title="This computer">
      <SettingRow id="system.launchAtLogin" error={launch.error}>
        {(label) => (
          <Switch
            {...label}
            checked={system?.openAtLogin ?? false}
            disabled={!system}
            onCheckedChange={setOpenAtLogin}
          />
        )}
      </SettingRow>
      <SettingRow
        id="system.dataFolder"
        error={folder.error}
        detail={
          <p className="mt-0.5 font-mono text-xs break-all text-secondary">{system?.dataFolder}</p>
        }
      >
        <Button onClick={() => folder.run(() => desktopBridge?.system.showDataFolder())}>
          {showFolder[platform]}
        </Button>
      </SettingRow>
      <SettingRow id="system.diagnostics">
        <CopyDiagnosticsButton />
      </SettingRow>
    </SettingsSection>
  );
}
