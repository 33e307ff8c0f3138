import { useQuery } from "@tanstack/react-query";
import { desktopBridge } from "./platform.ts";
import { queryKeys } from "./query-keys.ts";

/** What this desktop app is connected to: its own backend or a server. Browsers have no such choice. */
export function useDesktopConnection() {
  return useQuery({
    queryKey: queryKeys.connection,
    queryFn: () => desktopBridge?.connection.get() ?? null,
    enabled: desktopBridge !== undefined,
  });
}
