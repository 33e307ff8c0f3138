/*
 * Opens a GitHub repository through `codespaces.open`, asking for trust first where it isn't given
 * yet. `open` asks, calls, refreshes two queries and then reports the folder, in that order, while
 * `opening` and `error` let the caller show how it goes.
 */
import type { CodespaceSummary, GitHubRepo } from "@velmora/protocol/codespaces";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { useEffect, useRef, useState } from "react";
import { toast } from "sonner";
import { describeError } from "../../client/describe-error.ts";
import { queryClient } from "../../client/query-client.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useWorkspaces } from "../../client/workspace-queries.ts";
import { askWorkspaceTrust, codespaceLabel } from "../../client/workspace-trust.ts";

export interface RepositoryOpening {
  readonly repo: string;
  readonly since: number;
}

/** Opens one repository at a time; it goes on when the dialog that asked for it is closed. */
export function useOpenRepository(isOpen: boolean, onOpened: (folder: WorkspaceSummary) => void) {
  const [opening, setOpening] = useState<RepositoryOpening | null>(null);
  const [error, setError] = useState<string | null>(null);
  // A ref and not state, so a second click before the next render already sees it.
  const isBusy = useRef(false);
  // Lets a running call read whether the dialog is open now; isOpen in its closure would keep the
  // value from the start.
  const isShown = useRef(isOpen);
  const { data: folders = [] } = useWorkspaces();
  useEffect(() => {
    isShown.current = isOpen;
  }, [isOpen]);

  const open = async ({ fullName }: GitHubRepo, codespace: CodespaceSummary | undefined) => {
    if (isBusy.current) return;
    isBusy.current = true;
    setError(null);
    try {
      // Only an explicit false counts as not trusted.
      const isTrusted = folders.some(
        ({ kind, host, trusted }) =>
          kind === "codespace" && host === codespace?.name && trusted !== false,
      );
      // A refusal returns from within the try, so the finally block still frees isBusy, and no
      // error is shown.
      if (!isTrusted && !(await askWorkspaceTrust(fullName, codespaceLabel(codespace?.name ?? ""))))
        return;
      // Set after the trust question, so `since` doesn't count the time the person took to answer.
      setOpening({ repo: fullName, since: Date.now() });
      const folder = await rpcClient.call("codespaces.open", {
        repo: fullName,
        ...(!isTrusted && { trust: true }),
      });
      // Awaited before onOpened, so that lists in use have been fetched again by the time the
      // caller gets the folder.
      await Promise.all([
        queryClient.invalidateQueries({ queryKey: queryKeys.workspaces }),
        queryClient.invalidateQueries({ queryKey: queryKeys.codespaces }),
      ]);
      onOpened(folder);
    } catch (failure) {
      const { message } = describeError(failure);
      setError(message);
      if (!isShown.current) toast.error(`Opening ${fullName} failed: ${message}`);
    } finally {
      setOpening(null);
      isBusy.current = false;
    }
  };
  return { open, opening, error };
}
