/*
 * Puts into words which computer a folder is on, and writes its path with the host in front where
 * it has one.
 */
import type { DeviceSummary } from "@velmora/protocol/accounts";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";

/** The computer that a folder is on, in words. */
export function workspaceLocationLabel(
  { kind, host, deviceId }: Pick<WorkspaceSummary, "kind" | "host" | "deviceId">,
  devices: readonly Pick<DeviceSummary, "id" | "name" | "current">[],
): string {
  if (kind === "ssh") return host || "SSH host";
  if (kind === "codespace") return `Codespace ${host ?? ""}`.trim();
  const device = devices.find(({ id }) => id === deviceId);
  // A folder without a device id counts as this computer; an id that isn't among the devices ends
  // below.
  if (!deviceId || device?.current) return "This computer";
  return device?.name ?? "A removed device";
}

export const workspacePathLabel = ({ host, root }: Pick<WorkspaceSummary, "host" | "root">) =>
  host ? `${host}:${root}` : root;
