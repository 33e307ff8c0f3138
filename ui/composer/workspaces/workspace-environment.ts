import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { desktopBridge } from "../../client/platform.ts";

type Place = Pick<WorkspaceSummary, "kind" | "host" | "deviceId">;

/** Where a folder is, seen from this desktop. */
export function workspaceEnvironmentHere({ kind, deviceId }: Place) {
  if (kind === "codespace") return "cloud";
  if (deviceId !== null && deviceId !== desktopBridge?.device.id) return "remote";
  return kind === "ssh" ? "ssh" : "local";
}

/** Whether the desktop app's own computer holds the folder. */
export const isOnThisComputer = (folder: Place) =>
  desktopBridge !== undefined && workspaceEnvironmentHere(folder) === "local";

export const sameEnvironmentHost = (a: Place, b: Place) =>
  a.kind === b.kind && a.host === b.host && a.deviceId === b.deviceId;
