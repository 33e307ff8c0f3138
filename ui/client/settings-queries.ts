import { useMutation, useQuery } from "@tanstack/react-query";
import type { ProviderConfig, SettingsLayer, SettingsSchema } from "@velmora/protocol/settings";
import type { SettingsSnapshot } from "@velmora/protocol/workspaces";
import { queryClient } from "./query-client.ts";
import { queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";

/** The system's settings in force; people who don't manage them get a reduced copy. */
const effectiveOf = (snapshot: SettingsSnapshot | undefined) =>
  snapshot?.effective as SettingsSchema | undefined;

export function useSettings() {
  const query = useQuery({
    queryKey: queryKeys.settings,
    queryFn: () => rpcClient.call("settings.get", {}),
  });
  return { ...query, settings: effectiveOf(query.data) };
}

/** The server tells everybody of the change, this window too, so there is nothing to keep here. */
export function useSetSetting() {
  return useMutation({
    mutationFn: ({
      layer = "global",
      path,
      value,
    }: {
      layer?: SettingsLayer;
      path: string[];
      value: unknown;
    }) => rpcClient.call("settings.set", { layer, path, value }),
  });
}

export function useProviderType(
  providerId: string | null | undefined,
): ProviderConfig["type"] | null {
  const { settings } = useSettings();
  if (!providerId) return null;
  return settings?.providers.find(({ id }) => id === providerId)?.type ?? null;
}

export function useDecisionsEnabled(): boolean {
  return Boolean(useSettings().settings?.decisions);
}

/** As `useDecisionsEnabled`, where no component watches. */
export function decisionsConfigured(): boolean {
  const snapshot = queryClient.getQueryData<SettingsSnapshot>(queryKeys.settings);
  return Boolean(effectiveOf(snapshot)?.decisions);
}
