/*
 * Lets an admin choose the update channel and switch automatic updates on or off. Both settings
 * are server settings bound through useUpdateSetting, which has the update status read again after
 * each change. The channel setting also takes the present status, for the value to show when none
 * is set and for a warning about an updater that can't install betas.
 */
import type { ServerUpdateStatus, UpdateChannel } from "@velmora/protocol/server-updates";
import { SelectSetting } from "../../choice-setting.tsx";
import type { SettingBinding } from "../../setting-binding.ts";
import { SwitchSetting } from "../../switch-setting.tsx";
import { useServerSetting } from "../../use-server-setting.ts";
import { readServerUpdatesAgain } from "./server-updates-query.ts";

const SERVER_CHANNEL_OPTIONS = [
  { value: "stable", label: "Stable" },
  { value: "beta", label: "Beta" },
] as const;

/**
 * Stands in when the status names no command of its own in updaterUpdate.
 */
const UPDATER_UPDATE_COMMAND = "docker compose pull updater && docker compose up -d updater";

/** What the server says of its updates depends on these settings. */
function useUpdateSetting<Value>(name: string): SettingBinding<Value | undefined> {
  // The name becomes the second part of the setting's path: "autoUpdate" gives ["server",
  // "autoUpdate"].
  const setting = useServerSetting<Value>(["server", name]);
  const set = async (value: unknown) => {
    // Awaited first, so that the status is asked for after the change was answered, not while it
    // is under way. The result is passed on unchanged, and a false one leads to a new reading too.
    const worked = await setting.set(value);
    readServerUpdatesAgain();
    return worked;
  };
  // The new set has to come after the spread, or the setting's own set would replace it and the
  // status would go stale.
  return { ...setting, set };
}

export function UpdateChannelSetting({ status }: { status: ServerUpdateStatus }) {
  const setting = useUpdateSetting<UpdateChannel>("updateChannel");
  // Compared with false on purpose: an updater that says nothing about exactVersions gets no
  // warning, and neither does the stable channel.
  const isTooOld = status.channel === "beta" && status.exactVersions === false;
  return (
    <SelectSetting<UpdateChannel>
      id="server.updateChannel"
      setting={setting}
      unset={status.channel ?? "stable"}
      options={SERVER_CHANNEL_OPTIONS}
      detail={
        isTooOld && (
          <p className="mt-1 text-sm text-warning-text">
            This server’s updater is too old to install betas. Update it once: on the server’s host,
            in the folder with compose.yaml, run{" "}
            <code className="font-mono wrap-anywhere">
              {status.updaterUpdate ?? UPDATER_UPDATE_COMMAND}
            </code>
          </p>
        )
      }
    />
  );
}

export function AutoUpdateSetting() {
  const setting = useUpdateSetting<boolean>("autoUpdate");
  return <SwitchSetting id="server.autoUpdate" setting={setting} />;
}
