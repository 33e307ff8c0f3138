import { useQuery } from "@tanstack/react-query";
import type { DeviceLending } from "@velmora/protocol/device-lending";
import { useAppInfo } from "./app-info.ts";
import { desktopBridge } from "./platform.ts";
import { queryKeys } from "./query-keys.ts";
import { useDesktopConnection } from "./use-desktop-connection.ts";
import { useDevices } from "./use-devices.ts";

/** What of this computer the server that the app is signed in to can use right now. */
export interface DeviceLendingState {
  /** The app is connected to a server. */
  readonly server: boolean;
  readonly ssh: boolean;
  readonly scratch: boolean;
  /** The same for any service. */
  lends(service: string): boolean;
  /** What the person allowed; null until it is known. */
  readonly allowed: DeviceLending | null;
}

export function useDeviceLending(): DeviceLendingState {
  const server = useDesktopConnection().data?.mode === "server";
  const offered = useAppInfo().data?.deviceLink?.services ?? [];
  const { data: devices = [] } = useDevices(server);
  const { data: allowed = null } = useQuery({
    queryKey: queryKeys.lending,
    queryFn: () => desktopBridge?.lending.get() ?? null,
    enabled: server && Boolean(desktopBridge?.lending),
  });

  const here = devices.find(({ current }) => current);
  const lends = (service: string) =>
    server &&
    Boolean(desktopBridge?.lending) &&
    offered.includes(service) &&
    Boolean(here?.online && here.services?.includes(service));
  return { server, ssh: lends("ssh"), scratch: lends("scratch"), lends, allowed };
}
