/*
 * Fetches the list of personal image providers from the backend, but only while personal media is
 * available; otherwise the query stays idle.
 */
import { useQuery } from "@tanstack/react-query";
import { queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";
import { usePersonalMediaAvailable } from "./use-personal-media-available.ts";

export function usePersonalImageProviders() {
  return useQuery({
    queryKey: queryKeys.personalImageProviders,
    queryFn: () => rpcClient.call("personalImageProviders.list", {}),
    enabled: usePersonalMediaAvailable(),
  });
}
