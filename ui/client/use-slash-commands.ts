import { useQuery } from "@tanstack/react-query";
import { rpcClient } from "./rpc-client.ts";

/** The skills and commands that can be called with a slash, also those of a folder. */
export function useSlashCommands(workspaceId?: string | null) {
  return useQuery({
    queryKey: ["slash", workspaceId ?? null],
    queryFn: () => rpcClient.call("slash.list", workspaceId ? { workspaceId } : {}),
  });
}
