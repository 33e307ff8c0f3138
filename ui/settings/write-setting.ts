import type { SettingsPath } from "@velmora/protocol/settings";
import type { SettingsSnapshot } from "@velmora/protocol/workspaces";
import { queryClient } from "../client/query-client.ts";
import { queryKeys } from "../client/query-keys.ts";
import { rpcClient } from "../client/rpc-client.ts";
import { toastError } from "../client/toast-error.ts";
import { setAtPath } from "../client/value-path.ts";

/** A project's file that sets a value goes on hiding everybody's. */
export function projectLayerOf(snapshot: SettingsSnapshot | undefined, path: SettingsPath) {
  const layer = snapshot?.origins[path.join(".")];
  return layer === "project" || layer === "local" ? layer : undefined;
}

export const readSettingsAgain = () =>
  void queryClient.invalidateQueries({ queryKey: queryKeys.settings });

/** The control moves at once; the server's event brings the settings that hold from then on. */
export function showSettingAtOnce(path: SettingsPath, value: unknown): void {
  queryClient.setQueryData<SettingsSnapshot>(queryKeys.settings, (snapshot) =>
    snapshot && !projectLayerOf(snapshot, path)
      ? { ...snapshot, effective: setAtPath(snapshot.effective, path, value) }
      : snapshot,
  );
}

/**
 * Changes a setting of everybody's from a list with many of them, whose rows shouldn't each watch all
 * settings. Without a value it goes back to its default. A failure shows as a notice.
 */
export async function writeSetting(path: SettingsPath, value: unknown): Promise<void> {
  try {
    if (value === undefined) {
      await rpcClient.call("settings.reset", { layer: "global", path });
    } else {
      showSettingAtOnce(path, value);
      await rpcClient.call("settings.set", { layer: "global", path, value });
    }
  } catch (error) {
    toastError(error);
    readSettingsAgain();
  }
}
