/*
 * Loads the connectors over RPC and lets each pushed change overwrite the same cache entry, so the
 * hook's users redraw without asking again.
 */
import { useQuery } from "@tanstack/react-query";
import type { McpServerStatus } from "@velmora/protocol/mcp";
import { useEffect } from "react";
import { queryClient } from "./query-client.ts";
import { queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";

/** The system's connectors, followed for as long as somebody looks. */
export function useMcpStatus(): McpServerStatus[] | undefined {
  // Cleanup is whatever `rpcClient.on` returns, hence the bare arrow body.
  useEffect(
    () => rpcClient.on("mcp.changed", (status) => queryClient.setQueryData(queryKeys.mcp, status)),
    [],
  );
  return useQuery({
    queryKey: queryKeys.mcp,
    queryFn: () => rpcClient.call("mcp.status", {}),
    staleTime: 0,
  }).data;
}
