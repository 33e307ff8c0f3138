/*
 * Binds a control to one setting on the server: reads the value in effect, and writes or resets it
 * by remote call.
 */
import type { SettingsPath } from "@velmora/protocol/settings";
import { rpcClient } from "../client/rpc-client.ts";
import { useSettings } from "../client/settings-queries.ts";
import { useActionError } from "../client/use-action-error.ts";
import { getAtPath } from "../client/value-path.ts";
import type { SettingBinding } from "./setting-binding.ts";
import { projectLayerOf, readSettingsAgain, showSettingAtOnce } from "./write-setting.ts";

/** One setting of the whole system. The caller names the type that the path leads to. */
export function useServerSetting<Value = unknown>(
  path: SettingsPath,
  options: { toast?: boolean } = {},
): SettingBinding<Value | undefined> {
  const { data: snapshot } = useSettings();
  const { error, run } = useActionError({ ...options, reload: readSettingsAgain });
  // Set when a project's own file decides the value. In that case showSettingAtOnce leaves the
  // snapshot unchanged.
  const origin = projectLayerOf(snapshot, path);

  return {
    path,
    value: getAtPath(snapshot?.effective, path) as Value | undefined,
    origin,
    error,
    set: (value) => {
      showSettingAtOnce(path, value);
      return run(() => rpcClient.call("settings.set", { path, value }));
    },
    // Removes everybody's value.
    clear: () => run(() => rpcClient.call("settings.reset", { layer: "global", path })),
    // Removes the value from the project layer that overrides it. Without such a layer nothing is
    // sent, and it counts as done.
    reset: () =>
      origin
        ? run(() => rpcClient.call("settings.reset", { layer: origin, path }))
        : Promise.resolve(true),
  };
}
