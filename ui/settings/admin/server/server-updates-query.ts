import { useQuery } from "@tanstack/react-query";
import type { ServerUpdateStatus } from "@velmora/protocol/server-updates";
import { queryClient } from "../../../client/query-client.ts";
import { rpcClient } from "../../../client/rpc-client.ts";

const SERVER_UPDATES_KEY = ["server", "updates"];
const POLL_MS = 2000;

export const isServerUpdateRunning = ({ job }: ServerUpdateStatus) =>
  job?.state === "pulling" || job?.state === "restarting";

const isAutoUpdateBusy = ({ auto }: ServerUpdateStatus) =>
  auto?.enabled === true && auto.state !== "idle";

/** The server's version and updates, followed closely while one is under way. */
export function useServerUpdates() {
  return useQuery({
    queryKey: SERVER_UPDATES_KEY,
    queryFn: () => rpcClient.call("server.updates", {}),
    staleTime: Number.POSITIVE_INFINITY,
    refetchInterval: ({ state: { data } }) =>
      data && (isServerUpdateRunning(data) || isAutoUpdateBusy(data)) ? POLL_MS : false,
  });
}

/** An answer that is still on its way is older, and would bring back what was before. */
export async function keepServerUpdates(status: ServerUpdateStatus | null): Promise<void> {
  await queryClient.cancelQueries({ queryKey: SERVER_UPDATES_KEY });
  queryClient.setQueryData(SERVER_UPDATES_KEY, status);
}

export const readServerUpdatesAgain = () =>
  void queryClient.invalidateQueries({ queryKey: SERVER_UPDATES_KEY });
