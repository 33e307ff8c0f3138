/*
 * Fetches a folder's branches under the workspace's query key, so invalidating that key after a
 * git action refreshes them too.
 */
import { useQuery } from "@tanstack/react-query";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";

export function useBranches(workspaceId: string, enabled = true) {
  return useQuery({
    queryKey: [...queryKeys.workspace(workspaceId), "branches"],
    queryFn: () => rpcClient.call("git.branches", { workspaceId }),
    enabled,
  });
}
