/*
 * Renders badges that tell a folder's kind and whether it is untrusted or offline.
 */
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { Badge } from "../../kit/badge.tsx";
import { Tooltip } from "../../kit/tooltip.tsx";

export function WorkspaceKindBadge({ kind }: Pick<WorkspaceSummary, "kind">) {
  // A local folder is the plain case and gets no badge.
  if (kind === "local") return null;
  return <Badge>{kind === "ssh" ? "SSH" : "Codespace"}</Badge>;
}

/** What keeps a folder from working as people expect. */
export function WorkspaceWarnings({ trusted, available }: WorkspaceSummary) {
  // Both warnings can show at once. The first needs an explicit false, so a folder without a trust
  // value doesn't get it.
  return (
    <>
      {trusted === false && (
        <Tooltip content="Its own settings, hooks and instruction files are ignored until you trust it (Settings › Folders).">
          <span>
            <Badge tone="warning">Not trusted</Badge>
          </span>
        </Tooltip>
      )}
      {!available && <Badge tone="warning">Offline</Badge>}
    </>
  );
}
