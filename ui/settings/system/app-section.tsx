/*
 * Shows the desktop app's version, the state of its updates, and the choices for automatic updates
 * and the release channel. The section reads one update status from a hook and hands it to the
 * three rows, which keep no copy of it. A change goes out through the desktop bridge, and a row
 * shows the effect once the hook returns a new status. Each row has its own action error, so a
 * failure appears where it was caused.
 */
import { APP } from "@velmora/protocol/app";
import type { UpdateStatus } from "@velmora/protocol/desktop-updates";
import { desktopBridge } from "../../client/platform.ts";
import { useUpdateStatus } from "../../client/update-status.ts";
import { useActionError } from "../../client/use-action-error.ts";
import { Button } from "../../kit/button.tsx";
import { Select } from "../../kit/select.tsx";
import { Switch } from "../../kit/switch.tsx";
import { TextButton } from "../../kit/text-button.tsx";
import { SettingRow } from "../setting-row.tsx";
import { SettingsSection } from "../settings-section.tsx";
import { type UpdateAction, updateStateText } from "./update-state.ts";

const channels = [
  { value: "stable", label: "Stable" },
  { value: "beta", label: "Beta" },
] as const;

/**
 * The Record type makes the compiler demand an entry for each UpdateAction that updateStateText
 * may return. Without a desktop bridge, the optional chaining turns a run into a no-op.
 */
const actions: Record<UpdateAction, { label: string; run: () => unknown }> = {
  check: { label: "Check now", run: () => desktopBridge?.updates.check() },
  download: { label: "Download", run: () => desktopBridge?.updates.download() },
  install: { label: "Restart to update", run: () => desktopBridge?.updates.install() },
  releases: { label: "Releases page", run: () => desktopBridge?.openExternal(APP.releases) },
};

export function AppSection() {
  // While this is undefined the version stays empty and the rows below show their titles without a
  // control.
  const status = useUpdateStatus();
  const { name, url, since } = APP.author;
  return (
    <SettingsSection title="This app">
      <SettingRow
        id="system.version"
        detail={
          <p className="text-sm text-muted">
            © {since}{" "}
            <TextButton onClick={() => desktopBridge?.openExternal(url)}>{name}</TextButton>
          </p>
        }
      >
        <span className="tabular-nums">{status?.version}</span>
      </SettingRow>
      <UpdatesRow status={status} />
      <AutomaticRow status={status} />
      <ChannelRow status={status} />
    </SettingsSection>
  );
}

interface StatusProps {
  status: UpdateStatus | undefined;
}

function UpdatesRow({ status }: StatusProps) {
  const { error, run } = useActionError();
  // The empty object stands in while there is no status, so neither text nor button appears. A
  // status without an action, such as a download in progress, hides the button too.
  const { text, action, running = false } = status ? updateStateText(status) : {};
  // updateStateText returns no text for the error state, so its message is taken from the status
  // here. An error from this row's own button comes before it.
  const failure = status?.state.kind === "error" ? status.state.message : null;
  return (
    <SettingRow
      id="system.updates"
      error={error ?? failure}
      detail={text && <p className="text-sm text-muted">{text}</p>}
    >
      {action && (
        <Button
          variant={action === "download" || action === "install" ? "primary" : "secondary"}
          loading={running}
          onClick={() => run(actions[action].run)}
        >
          {actions[action].label}
        </Button>
      )}
    </SettingRow>
  );
}

function AutomaticRow({ status }: StatusProps) {
  const { error, run } = useActionError();
  return (
    <SettingRow id="system.autoUpdate" error={error}>
      {(label) =>
        status && (
          <Switch
            {...label}
            checked={status.automatic}
            onCheckedChange={(on) => run(() => desktopBridge?.updates.setAutomatic(on))}
          />
        )
      }
    </SettingRow>
  );
}

function ChannelRow({ status }: StatusProps) {
  const { error, run } = useActionError();
  return (
    <SettingRow id="system.updateChannel" error={error}>
      {(label) =>
        status && (
          <Select
            {...label}
            variant="field"
            options={channels}
            value={status.channel}
            disabled={status.state.kind === "unsupported"}
            onValueChange={(channel) => run(() => desktopBridge?.updates.setChannel(channel))}
          />
        )
      }
    </SettingRow>
  );
}
