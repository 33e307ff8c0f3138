import { useQuery } from "@tanstack/react-query";
import { useAppInfo } from "./app-info.ts";
import { queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";

/** What the person may use, and how much of it is left. */
export function useMyLimits() {
  return useQuery({
    queryKey: queryKeys.limits,
    queryFn: () => rpcClient.call("limits.mine", {}),
    enabled: useAppInfo().data?.usageLimits ?? false,
    staleTime: 0,
  });
}
