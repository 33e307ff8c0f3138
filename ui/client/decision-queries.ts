/*
 * Asks for the decision status under one shared query key, and combines it with the person's own
 * setting.
 */
import { useQuery } from "@tanstack/react-query";
import { queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";
import { useDecisionsEnabled } from "./settings-queries.ts";

export function useDecisionsStatus({ enabled = true } = {}) {
  return useQuery({
    queryKey: queryKeys.decisions,
    queryFn: () => rpcClient.call("decisions.status", {}),
    retry: false,
    staleTime: 60_000,
    enabled,
  });
}

/** Whether people may ask a decision model something now. */
export function useDecisionsReady(): boolean {
  // False while the status loads or after it failed, since `data` is then undefined, and no
  // request starts while the setting is off.
  const enabled = useDecisionsEnabled();
  const { data } = useDecisionsStatus({ enabled });
  return enabled && Boolean(data?.enabled && data.source);
}
