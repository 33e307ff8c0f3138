/*
 * Keeps the sharing state in one query cache entry: the hook reads it, and the actions write the
 * backend's answer straight into it, so readers update without another fetch.
 */
import { useQuery } from "@tanstack/react-query";
import type { NetworkShare, NetworkShareChange } from "@velmora/protocol/accounts";
import { queryClient } from "../../client/query-client.ts";
import { rpcClient } from "../../client/rpc-client.ts";

const key = ["network", "share"];
const keep = (share: NetworkShare) => queryClient.setQueryData(key, share);

/** How this computer is shared on its network; watched only while it is. */
export function useNetworkShare(): NetworkShare | undefined {
  const { data } = useQuery({
    queryKey: key,
    queryFn: () => rpcClient.call("network.status", {}),
    // Polls every five seconds while the last answer says enabled; before a first answer there is
    // no timer.
    refetchInterval: ({ state }) => (state.data?.enabled ? 5_000 : false),
  });
  return data;
}

/**
 * A failed call throws before `keep`, leaving the last known state.
 */
export const changeNetworkShare = async (change: NetworkShareChange) =>
  keep(await rpcClient.call("network.set", change));
export const signOutNetwork = async () => keep(await rpcClient.call("network.signOutAll", {}));

export const signInCountText = (count: number) =>
  count === 1 ? "One sign-in" : `${count} sign-ins`;
