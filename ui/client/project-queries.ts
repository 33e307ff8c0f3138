/*
 * Reads the list of projects and single projects through the shared query cache.
 */
import { useQuery } from "@tanstack/react-query";
import { queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";

export function useProjects() {
  return useQuery({
    queryKey: queryKeys.projects,
    queryFn: () => rpcClient.call("projects.list", {}),
  });
}

/**
 * Each id has its own entry, and refreshing the list's key doesn't reach it.
 */
export function useProject(id: string) {
  return useQuery({
    queryKey: queryKeys.project(id),
    queryFn: () => rpcClient.call("projects.get", { id }),
  });
}
