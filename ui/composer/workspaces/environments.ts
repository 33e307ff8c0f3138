/*
 * Gives the environments their labels, icons and shared texts, and works out which of them this
 * window can offer. The offer depends on the desktop bridge, on whether the connection is local,
 * and on what the device lends.
 */
import type { SidebarEnvironment } from "@velmora/protocol/prefs";
import { Cloud, Monitor, MonitorSmartphone, Server } from "lucide-react";
import { desktopBridge } from "../../client/platform.ts";
import { useDesktopConnection } from "../../client/use-desktop-connection.ts";
import { useDeviceLending } from "../../client/use-device-lending.ts";
import type { IconSource } from "../../kit/icon.tsx";
import { sidebarEnvironmentLabels } from "../../session-list/sidebar-environments.ts";

export type Environment = SidebarEnvironment;
export const environmentLabels = sidebarEnvironmentLabels;

export const environmentIcons: Readonly<Record<Environment, IconSource>> = {
  local: Monitor,
  cloud: Cloud,
  remote: MonitorSmartphone,
  ssh: Server,
};

export const noFolderOnWebText =
  "Open the desktop app to work in a folder on your computer, or use a codespace.";
export const openFoldersFirstText = "Open folders in the desktop app first";

/** Whether the app works with its own backend. */
export const useIsLocalConnection = () => useDesktopConnection().data?.mode === "local";

/** Where sessions can work from this window, and where a new, empty folder can be made for them. */
export function useEnvironments() {
  // False as well while the connection has no data yet, so until then only lending can enable SSH
  // and scratch folders.
  const isLocal = useIsLocalConnection();
  const lending = useDeviceLending();
  const ssh = isLocal || lending.ssh;
  // On the desktop with neither a local connection nor SSH lending, the result is local, cloud and
  // remote. A browser gets cloud and remote, whatever is lent.
  const offered: Environment[] = desktopBridge
    ? ["local", "cloud", "remote", ...(ssh ? (["ssh"] as const) : [])]
    : ["cloud", "remote"];
  return { offered, scratch: { here: isLocal || lending.scratch, ssh } };
}
