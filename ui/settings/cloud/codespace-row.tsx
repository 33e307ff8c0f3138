/*
 * Shows one codespace with the actions its state allows: use it as a folder, stop or start it, or
 * delete it. The buttons and the delete confirmation all go through `act`, which marks the action
 * as running, hands it to the shared error handling and then refetches the codespaces. The row
 * does not change its state itself; a new badge or another button comes with the refetched list.
 */
import type { CodespaceSummary } from "@velmora/protocol/codespaces";
import { Cloud, Trash2 } from "lucide-react";
import { useState } from "react";
import { toast } from "sonner";
import { queryClient } from "../../client/query-client.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { formatRelativeTime } from "../../client/time-format.ts";
import { useActionError } from "../../client/use-action-error.ts";
import { useWorkspaces } from "../../client/workspace-queries.ts";
import { addTrustedCodespace } from "../../client/workspace-trust.ts";
import { Badge } from "../../kit/badge.tsx";
import { Button } from "../../kit/button.tsx";
import { codespaceState } from "../../kit/codespace-states.ts";
import { ConfirmDialog } from "../../kit/confirm-dialog.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { IconTile, SETTING_LIST_ROW_CLASS } from "../../kit/icon-tile.tsx";

/**
 * The promise is returned so that `act` can wait for the refetch. Query keys match by prefix, so
 * other queries whose keys begin with this one are invalidated too.
 */
const refresh = () => queryClient.invalidateQueries({ queryKey: queryKeys.codespaces });

async function addAsFolder(codespace: CodespaceSummary): Promise<void> {
  // A falsy result means the codespace was not added, so the function ends without the success
  // notice.
  if (!(await addTrustedCodespace(codespace))) return;
  toast.success(`${codespace.displayName} is one of your folders now. Pick it for a Code session.`);
}

function detailOf({ repo, machine, idleTimeoutMinutes, lastUsedAt }: CodespaceSummary): string {
  // An absent part, or a timeout of 0, is falsy and falls out in the filter, so no stray separator
  // is left. With repo "acme/site", no machine, 30 minutes and no last use, the result is
  // "acme/site · stops after 30 min idle".
  const parts = [
    repo,
    machine,
    idleTimeoutMinutes && `stops after ${idleTimeoutMinutes} min idle`,
    lastUsedAt && `used ${formatRelativeTime(lastUsedAt)}`,
  ];
  return parts.filter(Boolean).join(" · ");
}

export function CodespaceRow({ codespace }: { codespace: CodespaceSummary }) {
  const { name, displayName, state } = codespace;
  const { data: workspaces = [] } = useWorkspaces();
  // A folder is matched by the codespace's `name`, not by the display name that the row shows.
  // Until the workspaces load the list is empty, so the row still offers "Use as folder".
  const isFolder = workspaces.some(({ kind, host }) => kind === "codespace" && host === name);
  const { run } = useActionError({ toast: true });
  // Holds the label of the running action rather than a flag, so that only the button with that
  // label shows as loading.
  const [running, setRunning] = useState<string | null>(null);
  const [deleting, setDeleting] = useState(false);

  const act = async (what: string, action: () => Promise<unknown>) => {
    setRunning(what);
    await run(action);
    // The loading mark goes before the refetch is awaited, so the button does not keep spinning
    // while the list reloads.
    setRunning(null);
    await refresh();
  };
  // `what` is both the visible text and the value compared with `running`, so two buttons in this
  // row must not share a label.
  const button = (what: string, action: () => Promise<unknown>) => (
    <Button size="sm" loading={running === what} onClick={() => act(what, action)}>
      {what}
    </Button>
  );
  const look = codespaceState(state);
  const detail = detailOf(codespace);

  return (
    <div className={`${SETTING_LIST_ROW_CLASS} flex-wrap`}>
      <IconTile icon={Cloud} />
      <div className="min-w-44 flex-1">
        <p className="flex min-w-0 items-center gap-2">
          <span className="truncate font-name">{displayName}</span>
          <Badge tone={look.tone}>{look.label}</Badge>
          {isFolder && <Badge>Folder</Badge>}
        </p>
        <p title={detail} className="truncate text-sm text-muted">
          {detail}
        </p>
      </div>
      {!isFolder && button("Use as folder", () => addAsFolder(codespace))}
      {state === "Available" && button("Stop", () => rpcClient.call("codespaces.stop", { name }))}
      {state === "Shutdown" && button("Start", () => rpcClient.call("codespaces.start", { name }))}
      <IconButton icon={Trash2} label={`Delete ${displayName}`} onClick={() => setDeleting(true)} />
      <ConfirmDialog
        open={deleting}
        onOpenChange={setDeleting}
        title={`Delete ${displayName}?`}
        description="GitHub deletes the codespace and everything in it. Changes that aren’t committed and pushed are lost."
        onConfirm={() => act("Delete", () => rpcClient.call("codespaces.delete", { name }))}
      />
    </div>
  );
}
