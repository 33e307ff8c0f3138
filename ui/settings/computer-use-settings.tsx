/*
 * Shows whether the assistant can use this computer and, if so, the controls for it. Everything
 * hangs on one status: without it nothing is drawn, without availability only a reason, and
 * otherwise the switch with rows that depend on the enabled setting and the platform. Values are
 * read from that status, while changes go out through the actions of `useComputerSettings`.
 */
import type { ComputerStatus } from "@velmora/protocol/computer";
import { useComputerStatus } from "../client/computer-use.ts";
import { Switch } from "../kit/switch.tsx";
import { AppLists } from "./computer/app-lists.tsx";
import { BrowserExtensionRow } from "./computer/browser-extension-row.tsx";
import { ControlRows } from "./computer/control-rows.tsx";
import { PermissionRow } from "./computer/permission-row.tsx";
import { useComputerSettings } from "./computer/use-computer-settings.ts";
import { SettingRow } from "./setting-row.tsx";
import { SettingsSection } from "./settings-section.tsx";

/** What the assistant may see and use on this computer. */
export function ComputerUseSettings() {
  const status = useComputerStatus();
  if (!status) return null;
  return (
    <SettingsSection title="Computer use">
      {status.available ? <AvailableRows status={status} /> : <Unavailable status={status} />}
    </SettingsSection>
  );
}

function Unavailable({ status: { unavailableReason } }: { status: ComputerStatus }) {
  // The reason in the status comes first; the text about the missing helper stands in only when it
  // is null or undefined.
  const reason =
    unavailableReason ??
    "Computer use isn’t available on this computer: the helper that sees and controls apps is missing from this install.";
  return <p className="text-secondary">{`Computer use isn’t available here. ${reason}`}</p>;
}

function AvailableRows({ status }: { status: ComputerStatus }) {
  const { settings, platform, session, permissions } = status;
  // Called once and passed down, so the switch, the control rows and the app lists work with the
  // same actions and the same error.
  const computer = useComputerSettings();
  // The platform notes stand outside the enabled check, so they appear while the switch is off
  // too. Linux with Wayland gets both paragraphs, Linux with X11 only the one about password
  // fields, and macOS the two permission rows.
  return (
    <>
      <SettingRow id="system.computerUse" error={computer.error}>
        {(label) => (
          <Switch
            {...label}
            checked={settings.enabled}
            onCheckedChange={(enabled) => computer.change({ enabled })}
          />
        )}
      </SettingRow>
      {settings.enabled && (
        <>
          <ControlRows status={status} computer={computer} />
          <AppLists settings={settings} computer={computer} />
          <BrowserExtensionRow />
        </>
      )}
      {platform === "linux" && session === "wayland" && (
        <p className="text-sm text-muted">
          You are on a Wayland session. Velmora can only see and control apps that run through
          XWayland (apps that speak X11), not apps that talk to Wayland directly, and some desktops
          hold back input sent to them. Log in to an X11 session to use all your apps.
        </p>
      )}
      {platform === "linux" && (
        <p className="text-sm text-muted">
          Velmora can’t tell a password field from other text on Linux yet, so password managers,
          authorization prompts and apps running as another user are off limits as a whole, and it
          is told never to type passwords.
        </p>
      )}
      {platform === "darwin" && (
        <>
          <PermissionRow kind="accessibility" granted={permissions.accessibility} />
          <PermissionRow kind="screenRecording" granted={permissions.screenRecording} />
        </>
      )}
    </>
  );
}
