/*
 * Reads the list of secrets into the query cache, under a shared key.
 */
import { useQuery } from "@tanstack/react-query";
import { queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";

export function useSecrets() {
  return useQuery({
    queryKey: queryKeys.secrets,
    queryFn: () => rpcClient.call("secrets.list", {}),
  });
}
