import type { SettingsPath } from "@velmora/protocol/settings";
import type { SettingsSnapshot } from "@velmora/protocol/workspaces";
import { queryClient } from "../client/query-client.ts";
import { queryKeys } from "../client/query-keys.ts";
import { rpcClient } from "../client/rpc-client.ts";
import { useSettings } from "../client/settings-queries.ts";
import { useActionError } from "../client/use-action-error.ts";
import { getAtPath, setAtPath } from "../client/value-path.ts";
import type { SettingBinding } from "./setting-binding.ts";

const reload = () => void queryClient.invalidateQueries({ queryKey: queryKeys.settings });

/** The control moves at once; the server's event brings the settings that hold from then on. */
function showAtOnce(path: SettingsPath, value: unknown): void {
  queryClient.setQueryData<SettingsSnapshot>(
    queryKeys.settings,
    (snapshot) =>
      snapshot && { ...snapshot, effective: setAtPath(snapshot.effective, path, value) },
  );
}

/** One setting of the whole system. The caller names the type that the path leads to. */
export function useServerSetting<Value = unknown>(
  path: SettingsPath,
  options: { toast?: boolean } = {},
): SettingBinding<Value | undefined> {
  const { data: snapshot } = useSettings();
  const { error, run } = useActionError({ ...options, reload });
  const layer = snapshot?.origins[path.join(".")];
  const origin = layer === "project" || layer === "local" ? layer : undefined;

  return {
    path,
    value: getAtPath(snapshot?.effective, path) as Value | undefined,
    origin,
    error,
    set: (value) => {
      // A project's value goes on hiding everybody's, so the control has to stay where it is.
      if (!origin) showAtOnce(path, value);
      return run(() => rpcClient.call("settings.set", { path, value }));
    },
    clear: () => run(() => rpcClient.call("settings.reset", { layer: "global", path })),
    reset: () =>
      origin
        ? run(() => rpcClient.call("settings.reset", { layer: origin, path }))
        : Promise.resolve(true),
  };
}
