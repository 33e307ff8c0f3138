/*
 * Reads the update status once through a query, then lets the bridge's pushed changes overwrite
 * the same cache entry, which is why the data never goes stale.
 */
import { useQuery } from "@tanstack/react-query";
import type { UpdateStatus } from "@velmora/protocol/desktop-updates";
import { useEffect } from "react";
import { desktopBridge } from "./platform.ts";
import { queryClient } from "./query-client.ts";

const key = ["desktop", "updates"];

/** How the desktop app stands with its own updates; it tells each change itself. */
export function useUpdateStatus(): UpdateStatus | undefined {
  useEffect(
    () => desktopBridge?.updates.onStatus((status) => queryClient.setQueryData(key, status)),
    [],
  );
  const { data } = useQuery({
    queryKey: key,
    // A query function may not return undefined, so null stands in and is turned back below.
    queryFn: () => desktopBridge?.updates.status() ?? null,
    enabled: Boolean(desktopBridge?.updates),
    staleTime: Number.POSITIVE_INFINITY,
  });
  return data ?? undefined;
}
