/*
 * Gathers the ways to send feedback and get help: reporting an issue, requesting a feature,
 * opening the docs and copying diagnostics. Admins also get the switch that allows reports on the
 * server. A report is not written here: the buttons close the settings and emit `reportRequested`
 * with the kind, leaving the rest to whoever listens.
 */
import { APP } from "@velmora/protocol/app";
import { useAccount } from "../client/account-queries.ts";
import { openExternal } from "../client/open-external.ts";
import { queryClient } from "../client/query-client.ts";
import { queryKeys } from "../client/query-keys.ts";
import { reportRequested } from "../client/report-requests.ts";
import { useCloseSettings } from "../client/settings-address.ts";
import { shortcutLabel, useShortcut } from "../client/shortcuts.ts";
import { Button } from "../kit/button.tsx";
import { CopyDiagnosticsButton } from "../kit/copy-diagnostics-button.tsx";
import { SettingRow } from "./setting-row.tsx";
import { SettingsSection } from "./settings-section.tsx";
import { SwitchSetting } from "./switch-setting.tsx";
import { useServerSetting } from "./use-server-setting.ts";

export function HelpSettings() {
  // Stays false while the account is loading, so the admin switch appears only once the role is
  // known.
  const isAdmin = useAccount().account?.role === "admin";
  return (
    <>
      <SettingsSection title="Feedback">
        <ReportRows />
        {isAdmin && <ReportsAllowedSetting />}
      </SettingsSection>
      <SettingsSection title="Help">
        <SettingRow id="help.docs">
          <Button onClick={() => openExternal(APP.docs)}>Open</Button>
        </SettingRow>
        <SettingRow id="help.diagnostics">
          <CopyDiagnosticsButton />
        </SettingRow>
      </SettingsSection>
    </>
  );
}

function ReportRows() {
  const closeSettings = useCloseSettings();
  // With a shortcut label of `Ctrl+I` the button reads "Report an issue (Ctrl+I)". An empty label
  // drops the brackets too.
  const keys = shortcutLabel(useShortcut("report-issue"));
  // Returns the click handler and does not act itself, so `report("issue")` can be called during
  // render without closing anything.
  const report = (kind: "issue" | "feature") => () => {
    // Settings are closed before the event goes out, so whatever answers it does not open while
    // they are still being shown.
    closeSettings();
    reportRequested.emit(kind);
  };
  return (
    <>
      <SettingRow id="help.reportIssue">
        <Button onClick={report("issue")}>{`Report an issue${keys ? ` (${keys})` : ""}`}</Button>
      </SettingRow>
      <SettingRow id="help.requestFeature">
        <Button onClick={report("feature")}>Request a feature</Button>
      </SettingRow>
    </>
  );
}

/**
 * The setting belongs to the server and so applies to everybody on it, which is why the parent
 * shows it to admins only.
 */
function ReportsAllowedSetting() {
  return (
    <SwitchSetting
      id="help.reportsAllowed"
      setting={useServerSetting<boolean>(["reports", "enabled"])}
      unset
      // Whether reports are allowed is part of what the backend says about itself.
      onChanged={() => void queryClient.invalidateQueries({ queryKey: queryKeys.appInfo })}
    />
  );
}
