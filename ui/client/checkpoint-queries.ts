import { useQuery } from "@tanstack/react-query";
import { isCoopMirror } from "@velmora/protocol/coop";
import { queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";

/** The person's messages that led to changed files. Somebody else's computer isn't asked. */
export function useCheckpoints(sessionId: string) {
  return useQuery({
    queryKey: queryKeys.checkpoints(sessionId),
    queryFn: () => rpcClient.call("checkpoints.list", { sessionId }),
    enabled: !isCoopMirror(sessionId),
  });
}
