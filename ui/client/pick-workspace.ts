import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { byLastUsed } from "./by-last-used.ts";

/** The folder of that id while it can be used, else the one that was used last. */
export function pickWorkspace(
  folders: readonly WorkspaceSummary[],
  id?: string | null,
): WorkspaceSummary | undefined {
  const available = byLastUsed(folders.filter((folder) => folder.available));
  return available.find((folder) => folder.id === id) ?? available[0];
}
