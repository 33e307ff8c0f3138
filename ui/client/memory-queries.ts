/*
 * Reads the memory entries into the shared cache, already taken out of the answer's `entries`.
 */
import { useQuery } from "@tanstack/react-query";
import { queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";

export function useMemoryEntries() {
  return useQuery({
    queryKey: queryKeys.memory,
    queryFn: async () => (await rpcClient.call("memory.list", {})).entries,
  });
}
