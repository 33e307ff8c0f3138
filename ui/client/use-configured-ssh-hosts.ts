import { useQuery } from "@tanstack/react-query";
import { rpcClient } from "./rpc-client.ts";

/** The hosts named in the computer's SSH configuration, read afresh wherever they are offered. */
export function useConfiguredSshHosts(enabled: boolean): readonly string[] {
  const { data = [] } = useQuery({
    queryKey: ["sshHosts"],
    queryFn: () => rpcClient.call("workspaces.sshHosts", {}),
    staleTime: 0,
    enabled,
  });
  return data;
}
