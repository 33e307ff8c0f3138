import { useQuery } from "@tanstack/react-query";
import { queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";

export function useDecisionsStatus({ enabled = true } = {}) {
  return useQuery({
    queryKey: queryKeys.decisions,
    queryFn: () => rpcClient.call("decisions.status", {}),
    retry: false,
    staleTime: 60_000,
    enabled,
  });
}
