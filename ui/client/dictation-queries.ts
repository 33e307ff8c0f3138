/*
 * Loads the dictation status through React Query and lets code outside components read the cached
 * answer without a request. Both use one query key, so the reader sees what the hook loaded.
 */
import { useQuery } from "@tanstack/react-query";
import type { DictationStatus } from "@velmora/protocol/dictation";
import { queryClient } from "./query-client.ts";
import { queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";

export function useDictationStatus({ enabled = true } = {}) {
  return useQuery({
    queryKey: queryKeys.dictation,
    queryFn: () => rpcClient.call("dictation.status", {}),
    retry: false,
    staleTime: 60_000,
    enabled,
  });
}

/** Null while it isn't known. */
export const dictationEnabledCached = () =>
  queryClient.getQueryData<DictationStatus>(queryKeys.dictation)?.enabled ?? null;
