/*
 * Reads models, provider states and detected providers through the shared query cache. The first
 * two keep the client's endless freshness; detection is stale at once, so it runs again when
 * another reader mounts.
 */
import { useQuery } from "@tanstack/react-query";
import { detectedProvidersKey, queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";

export function useModels() {
  return useQuery({
    queryKey: queryKeys.models,
    queryFn: () => rpcClient.call("models.list", {}),
  });
}

export function useProvidersStatus() {
  return useQuery({
    queryKey: queryKeys.providers,
    queryFn: () => rpcClient.call("providers.status", {}),
  });
}

/** Model servers and keys that the backend found on its own computer. */
export function useDetectedProviders() {
  return useQuery({
    queryKey: detectedProvidersKey,
    queryFn: () => rpcClient.call("providers.detect", {}),
    staleTime: 0,
  });
}
