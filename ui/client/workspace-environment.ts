import type { SidebarEnvironment } from "@velmora/protocol/prefs";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { desktopBridge } from "./platform.ts";

/** Where a folder is, seen from this computer; browsers have no device id of their own. */
export function workspaceEnvironment(
  { kind, deviceId }: Pick<WorkspaceSummary, "kind" | "deviceId">,
  thisDevice: string | undefined,
): SidebarEnvironment {
  if (kind === "codespace") return "cloud";
  if (deviceId && deviceId !== thisDevice) return "remote";
  return kind === "ssh" ? "ssh" : "local";
}

/** Where a folder is, seen from this window. */
export const workspaceEnvironmentHere = (
  folder: Pick<WorkspaceSummary, "kind" | "deviceId">,
): SidebarEnvironment => workspaceEnvironment(folder, desktopBridge?.device.id);
