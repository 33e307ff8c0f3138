import { useQuery } from "@tanstack/react-query";
import { queryKeys } from "../../../../client/query-keys.ts";
import { rpcClient } from "../../../../client/rpc-client.ts";

/** The shares that people here gave. No event tells how much of them is used. */
export function useShares() {
  return useQuery({
    queryKey: queryKeys.shares,
    queryFn: () => rpcClient.call("shares.list", {}),
    staleTime: 0,
    refetchInterval: 5000,
  });
}

/** What somebody lets this installation use through a provider of theirs. */
export function useReceivedShare(providerId: string, enabled: boolean) {
  return useQuery({
    queryKey: [...queryKeys.shares, "received", providerId],
    queryFn: () => rpcClient.call("shares.received", { providerId }),
    staleTime: 0,
    refetchInterval: 15_000,
    enabled,
  });
}
