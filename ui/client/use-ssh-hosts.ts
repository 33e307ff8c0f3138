/*
 * Reads the saved SSH connections through a query that counts them as fresh for 30 seconds.
 */
import { useQuery } from "@tanstack/react-query";
import type { SshConnectionView } from "@velmora/protocol/ssh";
import { desktopBridge } from "./platform.ts";
import { queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";

/**
 * One shared array keeps the result's identity stable between renders while there is no data.
 */
const none: SshConnectionView[] = [];

/** The person's saved SSH connections; only the desktop app has any. */
export function useSshHosts(): SshConnectionView[] {
  const { data } = useQuery({
    queryKey: queryKeys.ssh,
    queryFn: () => rpcClient.call("ssh.list", {}),
    enabled: Boolean(desktopBridge),
    staleTime: 30_000,
  });
  return data ?? none;
}
