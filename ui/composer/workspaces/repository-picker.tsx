/*
 * A dialog that lists GitHub repositories and opens the chosen one in a codespace. It first needs
 * a connected GitHub account; only then do the queries for repositories and codespaces run, and
 * their results are joined by repository name. Opening is done by `useOpenRepository`, whose state
 * switches the body between the searchable list and the progress view. When a folder is ready, the
 * dialog closes and passes it to the parent.
 */
import { useQuery } from "@tanstack/react-query";
import type { CodespaceSummary } from "@velmora/protocol/codespaces";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { useMemo, useState } from "react";
import { describeError } from "../../client/describe-error.ts";
import { useGitHubStatus } from "../../client/github-queries.ts";
import { queryClient } from "../../client/query-client.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { Button } from "../../kit/button.tsx";
import { Dialog, DialogClose, DialogFooter, DialogRoot } from "../../kit/dialog.tsx";
import { GitHubConnection } from "../../kit/github-connection.tsx";
import { SearchField } from "../../kit/search-field.tsx";
import { Spinner } from "../../kit/spinner.tsx";
import { CodespaceProgress } from "./codespace-progress.tsx";
import { filterRepositories } from "./filter-repositories.ts";
import { RepositoryList } from "./repository-list.tsx";
import { useOpenRepository } from "./use-open-repository.ts";

export interface RepositoryPickerProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  onOpened: (folder: WorkspaceSummary) => void;
}

/** Opens a repository in its codespace on GitHub. Give it a new `key` for each opening. */
export function RepositoryPicker({ open, onOpenChange, onOpened }: RepositoryPickerProps) {
  const [search, setSearch] = useState("");
  const status = useGitHubStatus();
  // False while the status is loading or has failed, so neither query starts before a connection
  // is confirmed.
  const connected = status.data?.connected === true;
  const repositories = useQuery({
    queryKey: queryKeys.githubRepos,
    // The list is reused for a minute, so reopening the dialog soon does not fetch it again.
    // "Refresh list" gets past that by invalidating the key.
    queryFn: () => rpcClient.call("github.repos", {}),
    staleTime: 60_000,
    enabled: open && connected,
  });
  const codespaces = useQuery({
    queryKey: queryKeys.codespaces,
    // Codespaces start and stop on their own, so their data counts as stale at once and is fetched
    // again on the next opening.
    queryFn: () => rpcClient.call("codespaces.list", {}),
    staleTime: 0,
    enabled: open && connected,
  });
  // The dialog closes before the parent learns of the folder.
  const opener = useOpenRepository(open, (folder) => {
    onOpenChange(false);
    onOpened(folder);
  });
  const byRepository = useMemo(() => newestByRepository(codespaces.data ?? []), [codespaces.data]);
  // Keys are lower case on both sides, so "Acme/Web" finds a codespace listed under "acme/web".
  // Until the codespaces have loaded, each lookup gives undefined.
  const codespaceOf = (repo: string) => byRepository.get(repo.toLowerCase());
  const matches = filterRepositories(repositories.data ?? [], search);
  const { opening, error } = opener;
  // The list returns once `opening` is cleared, and an error from opening is shown there, above
  // the repositories.
  const isListing = connected && !opening;

  return (
    <DialogRoot open={open} onOpenChange={onOpenChange}>
      <Dialog
        title="Open a repository"
        description="Pick a repository. Velmora opens its codespace on GitHub, waking it if it went to sleep, or creates one on the largest machine your account allows."
      >
        {status.isPending && (
          <p className="flex items-center gap-2 text-muted">
            <Spinner /> Checking your GitHub connection…
          </p>
        )}
        {status.error && (
          <p role="alert" className="text-danger-text">
            {describeError(status.error).message}
          </p>
        )}
        {status.data?.connected === false && (
          <GitHubConnection title="Connect GitHub to see your repositories" />
        )}
        {opening && <CodespaceProgress {...opening} codespace={codespaceOf(opening.repo)} />}
        {isListing && (
          <div className="flex flex-col gap-3">
            <SearchField
              autoFocus
              autoCapitalize="off"
              aria-label="Search repositories"
              placeholder="Search repositories…"
              value={search}
              onChange={(event) => setSearch(event.target.value)}
              onKeyDown={(event) => {
                const [first] = matches;
                // Enter opens the top match, as a click on its row would. With no match the key
                // keeps its default behaviour.
                if (event.key !== "Enter" || !first) return;
                event.preventDefault();
                void opener.open(first, codespaceOf(first.fullName));
              }}
            />
            {error && (
              <p role="alert" className="text-danger-text text-sm">
                {error}
              </p>
            )}
            <RepositoryList
              query={repositories}
              matches={matches}
              codespaceOf={codespaceOf}
              onOpen={opener.open}
            />
          </div>
        )}
        <DialogFooter>
          {isListing && (
            <Button
              variant="ghost"
              className="mr-auto"
              loading={repositories.isRefetching}
              onClick={() => queryClient.invalidateQueries({ queryKey: queryKeys.githubRepos })}
            >
              Refresh list
            </Button>
          )}
          <DialogClose render={<Button>{opening ? "Close" : "Cancel"}</Button>} />
        </DialogFooter>
      </Dialog>
    </DialogRoot>
  );
}

/** A repository can have several: the one that was used last counts. */
function newestByRepository(codespaces: readonly CodespaceSummary[]) {
  // Sorts a copy, since the array belongs to the query cache. A codespace that was never used
  // counts as 0 and comes first.
  const oldestFirst = codespaces.toSorted((a, b) => (a.lastUsedAt ?? 0) - (b.lastUsedAt ?? 0));
  // A Map keeps the last entry for a repeated key, so the ascending order makes the newest win: of
  // null, 50 and 200 for one repository, the one with 200 remains. Sorting the other way round
  // would keep the oldest.
  return new Map(oldestFirst.map((codespace) => [codespace.repo.toLowerCase(), codespace]));
}
