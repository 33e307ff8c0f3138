import { useQuery } from "@tanstack/react-query";
import type { contract } from "@velmora/protocol/rpc/contract";
import type { CallResult } from "@velmora/protocol/rpc/jsonrpc";
import { rpcClient } from "../../client/rpc-client.ts";

export type ArtifactWithContent = CallResult<typeof contract, "artifacts.get">;

/** One version of an artifact. While another one loads, the last stays in view. */
export function useArtifact(id: string, version?: number) {
  return useQuery({
    queryKey: ["artifact", id, version ?? "latest"],
    queryFn: () => rpcClient.call("artifacts.get", { id, ...(version && { version }) }),
    placeholderData: (previous: ArtifactWithContent | undefined) =>
      previous?.id === id ? previous : undefined,
  });
}
