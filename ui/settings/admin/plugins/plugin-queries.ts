/*
 * Reads the installed plugins into the query cache and keeps that cache in step with changes.
 * enablePlugin writes the new state into the cache before calling the server and doesn't undo it
 * on failure, so its caller has to run refreshPlugins afterwards, as PluginRow does.
 */
import { useQuery } from "@tanstack/react-query";
import type { PluginSummary } from "@velmora/protocol/extensions";
import { queryClient } from "../../../client/query-client.ts";
import { queryKeys } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";

export function usePlugins() {
  return useQuery({
    queryKey: queryKeys.plugins,
    queryFn: () => rpcClient.call("plugins.list", {}),
    refetchOnMount: "always",
  });
}

/** Plugins bring skills. */
export function refreshPlugins(): void {
  for (const queryKey of [queryKeys.plugins, queryKeys.skills])
    void queryClient.invalidateQueries({ queryKey });
}

/** For everybody, or for the person alone if it lives on their computer. Shows at once. */
export async function enablePlugin({ id, device }: PluginSummary, enabled: boolean): Promise<void> {
  // The device is compared too, since the same id may be listed for more than one device.
  queryClient.setQueryData<PluginSummary[]>(queryKeys.plugins, (plugins) =>
    plugins?.map((one) => (one.id === id && one.device === device ? { ...one, enabled } : one)),
  );
  // Only the id goes into the preference, not the device. A failed call rejects to the caller.
  if (device)
    await rpcClient.call("prefs.set", { path: ["plugins", "enabled", id], value: enabled });
  else await rpcClient.call("plugins.setEnabled", { id, enabled });
}
