import { useQuery, useQueryClient } from "@tanstack/react-query";
import { useEffect } from "react";
import { desktopBridge } from "./platform.ts";

const updates = desktopBridge?.updates;

export const updateStatusKey = ["desktop", "updates"];

/** How the desktop app stands with its own updates, as it goes; undefined in browsers. */
export function useUpdateStatus() {
  const queries = useQueryClient();
  useEffect(
    () => updates?.onStatus((status) => queries.setQueryData(updateStatusKey, status)),
    [queries],
  );
  const { data } = useQuery({
    queryKey: updateStatusKey,
    queryFn: () => updates?.status() ?? null,
    enabled: updates !== undefined,
  });
  return data ?? undefined;
}
