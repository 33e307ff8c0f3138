import type { SettingsSchema } from "@velmora/protocol/settings";
import { rpcClient } from "../../../client/rpc-client.ts";
import { toastError } from "../../../client/toast-error.ts";
import { readSettingsAgain, showSettingAtOnce } from "../../write-setting.ts";

/** Turns a provider on or off. Tells whether that worked; a failure shows as a notice. */
export async function enableProvider(
  list: "providers" | "imageProviders",
  id: string,
  on: boolean,
): Promise<boolean> {
  try {
    // Others may have changed the list since it was drawn.
    const { effective } = await rpcClient.call("settings.get", {});
    const place = (effective as SettingsSchema)[list].findIndex((each) => each.id === id);
    if (place < 0) return false;
    const path = [list, String(place), "enabled"];
    showSettingAtOnce(path, on);
    await rpcClient.call("settings.set", { layer: "global", path, value: on });
    return true;
  } catch (error) {
    toastError(error);
    readSettingsAgain();
    return false;
  }
}
