/*
 * Registers a folder on an SSH host as a workspace, after asking for trust if it isn't known yet.
 * The host is lent before the server is told of the folder, and the cached workspace list is
 * refreshed before the result is returned.
 */
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { lendSshHost } from "../../client/lend-ssh-host.ts";
import { desktopBridge } from "../../client/platform.ts";
import { queryClient } from "../../client/query-client.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { askWorkspaceTrust } from "../../client/workspace-trust.ts";

/** The folder of an SSH host, or null when the person doesn't trust it. */
export async function addSshFolder(
  host: string,
  path: string,
  folders: readonly WorkspaceSummary[],
): Promise<WorkspaceSummary | null> {
  // Host and path must both match exactly. A folder tied to another device doesn't count as known
  // here, while one without a device does.
  const isKnown = folders.some(
    (folder) =>
      folder.kind === "ssh" &&
      folder.host === host &&
      folder.root === path &&
      (!folder.deviceId || folder.deviceId === desktopBridge?.device.id),
  );
  if (!isKnown && !(await askWorkspaceTrust(path, host))) return null;
  await lendSshHost(host);
  const added = await rpcClient.call("workspaces.addSsh", { host, path });
  await queryClient.invalidateQueries({ queryKey: queryKeys.workspaces });
  return added;
}
