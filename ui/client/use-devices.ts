import { useQuery } from "@tanstack/react-query";
import { queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";

/** The computers that the person linked to the server. */
export function useDevices(enabled = true) {
  return useQuery({
    queryKey: queryKeys.devices,
    queryFn: () => rpcClient.call("account.devices", {}),
    enabled,
  });
}
