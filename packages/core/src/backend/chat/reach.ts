import path from "node:path";
import { flavorOfSep, type PathFlavor, pathOps } from "../../fs/path-ops.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import { type FolderOfSession, openFolder } from "./session-folder.ts";

const MAX_LEVELS = 8;

/**
 * Lets the file tools of a session reach a path outside its folder. A path that doesn't exist yet
 * opens the nearest folder above it, but never a whole drive, nor one that holds the home folder.
 */
export async function reach(
  services: Parameters<typeof openFolder>[0],
  session: FolderOfSession,
  outside: string,
): Promise<void> {
  const folder = await openFolder(services, session).catch(() => null);
  if (!folder) return;
  for (const candidate of candidates(folder, outside)) {
    const isAdded = await folder.runner.call("sys.addRoot", { path: candidate }).then(
      () => true,
      () => false,
    );
    if (isAdded) return;
  }
}

function candidates({ root, home, pathSep }: Workspace, outside: string): string[] {
  const flavor = flavorFor(outside, pathSep);
  const { dirname } = path[flavor];
  const { absolute, within } = pathOps(flavor);
  const found: string[] = [];
  let next = absolute(outside, root);
  // The root of a file system or drive is its own parent.
  while (found.length < MAX_LEVELS && dirname(next) !== next && !within(home, next)) {
    found.push(next);
    next = dirname(next);
  }
  return found;
}

function flavorFor(outside: string, pathSep: string): PathFlavor {
  if (pathSep === "\\" || /^[a-z]:[\\/]/i.test(outside)) return "win32";
  return outside.startsWith("/") ? "posix" : flavorOfSep(path.sep);
}
