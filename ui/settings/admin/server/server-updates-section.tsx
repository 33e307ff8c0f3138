/*
 * Shows the server's version, its update settings and a single update button, all drawn from the
 * status that useServerUpdates gives. The settings appear only where an updater is installed,
 * while the version and update rows are there for any status. A press on the button goes through
 * run from useActionError, and the server's answer is handed to keepServerUpdates. A failure of
 * that press takes the place of the last update's failure in the update row.
 */
import type { ServerUpdateStatus } from "@velmora/protocol/server-updates";
import { useState } from "react";
import { rpcClient } from "../../../client/rpc-client.ts";
import { useActionError } from "../../../client/use-action-error.ts";
import { Button } from "../../../kit/button.tsx";
import { Spinner } from "../../../kit/spinner.tsx";
import { SettingRow } from "../../setting-row.tsx";
import { SettingsSection } from "../../settings-section.tsx";
import { lastUpdateFailure, newerVersion, versionText } from "./server-update-texts.ts";
import {
  isServerUpdateRunning,
  keepServerUpdates,
  useServerUpdates,
} from "./server-updates-query.ts";
import { AutoUpdateSetting, UpdateChannelSetting } from "./update-settings.tsx";
import { UpdateStatusDetail } from "./update-status-detail.tsx";

export function ServerUpdatesSection() {
  const { data: status } = useServerUpdates();
  const { error, run } = useActionError();
  // Without a status there is nothing to draw, and everything below reads its fields without
  // further checks.
  if (!status) return null;
  // An updater alone isn't enough for the two settings: each also needs its own field, channel or
  // auto, in the status.
  const hasUpdater = status.install === "updater";
  return (
    <SettingsSection title="Version">
      <SettingRow
        id="server.version"
        detail={<p className="mt-1 text-sm text-secondary">{versionText(status)}</p>}
      >
        <span className="tabular-nums">{status.version}</span>
      </SettingRow>
      {hasUpdater && status.channel && <UpdateChannelSetting status={status} />}
      {hasUpdater && status.auto && <AutoUpdateSetting />}
      <SettingRow
        id="server.update"
        error={error ?? lastUpdateFailure(status)}
        detail={
          <div className="mt-1 text-sm text-secondary empty:hidden">
            <UpdateStatusDetail status={status} />
          </div>
        }
      >
        <UpdateButton status={status} run={run} />
      </SettingRow>
    </SettingsSection>
  );
}

interface UpdateButtonProps {
  status: ServerUpdateStatus;
  /** Runs what may fail, and shows why. */
  run: (action: () => Promise<void>) => Promise<boolean>;
}

/** The one step that is possible now. */
function UpdateButton({ status, run }: UpdateButtonProps) {
  // Covers the request for a check alone; whether an update runs is read from the status.
  const [checking, setChecking] = useState(false);
  const check = async () => {
    setChecking(true);
    await run(async () =>
      keepServerUpdates(await rpcClient.call("server.updates", { refresh: true })),
    );
    // Relies on run settling without a rejection, even when the check failed. If it rejected, this
    // line would be skipped and the button would stay at "Checking…".
    setChecking(false);
  };
  const update = () =>
    void run(async () => keepServerUpdates(await rpcClient.call("server.update", {})));

  if (status.install === "updater") {
    // Comes before the test for a newer version, so that one still reported during the update
    // doesn't bring back "Update now". An automatic update that is installing counts as well, even
    // if no job is running.
    if (isServerUpdateRunning(status) || status.auto?.state === "installing") {
      return <BusyButton label="Updating…" />;
    }
    // With no newer version, control falls through to the check button, as it does for installs
    // without an updater.
    if (newerVersion(status)) {
      return (
        // Keyed, so that a press on "Check now" can't end on it.
        <Button key="update" size="sm" variant="primary" onClick={update}>
          Update now
        </Button>
      );
    }
  }
  // A check shows as busy only when no update is running or on offer: if a new version turns up
  // meanwhile, its button wins.
  if (checking) return <BusyButton label="Checking…" />;
  return (
    <Button size="sm" onClick={check}>
      Check now
    </Button>
  );
}

function BusyButton({ label }: { label: string }) {
  return (
    <Button size="sm" disabled>
      <Spinner />
      {label}
    </Button>
  );
}
