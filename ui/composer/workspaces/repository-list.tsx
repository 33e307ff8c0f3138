/*
 * Shows the repositories that match a search, each with the state of its codespace if it has one.
 * The parent does the filtering and the codespace lookup; this component picks between loading,
 * error, empty and list views, and caps the rows. A click hands both the repository and its
 * codespace to `onOpen`.
 */
import type { UseQueryResult } from "@tanstack/react-query";
import type { CodespaceSummary, GitHubRepo } from "@velmora/protocol/codespaces";
import { BookMarked, Lock } from "lucide-react";
import { describeError } from "../../client/describe-error.ts";
import { Badge } from "../../kit/badge.tsx";
import { codespaceState } from "../../kit/codespace-states.ts";
import { Icon } from "../../kit/icon.tsx";
import { Spinner } from "../../kit/spinner.tsx";

/**
 * Caps the rendered rows, not the search: the matches are computed over the full list, so typing
 * can bring up a repository beyond the cap.
 */
const repositoryListLimit = 100;

export interface RepositoryListProps {
  /** All of the account. */
  query: Pick<UseQueryResult<GitHubRepo[]>, "data" | "error" | "isPending">;
  matches: readonly GitHubRepo[];
  codespaceOf: (repo: string) => CodespaceSummary | undefined;
  onOpen: (repo: GitHubRepo, codespace: CodespaceSummary | undefined) => void;
}

export function RepositoryList({ query, matches, codespaceOf, onOpen }: RepositoryListProps) {
  if (query.isPending) {
    return (
      <p className="flex items-center gap-2 text-muted">
        <Spinner /> Loading your repositories…
      </p>
    );
  }
  // Comes before the list, so a failed refresh shows its message even when earlier data is still
  // held.
  if (query.error) return <p role="alert">{describeError(query.error).message}</p>;
  // Only the unfiltered data can tell a search without hits from an account without repositories.
  if (matches.length === 0) {
    return (
      <p className="text-muted">
        {query.data?.length ? "No repository matches." : "No repositories on this account."}
      </p>
    );
  }
  // With 130 matches this is 30 and the hint appears. With 40 it is -60, which the check below
  // treats as nothing hidden.
  const hidden = matches.length - repositoryListLimit;
  return (
    <div className="-mx-2 max-h-80 overflow-y-auto">
      {matches.slice(0, repositoryListLimit).map((repo) => {
        const codespace = codespaceOf(repo.fullName);
        // Stays undefined without a codespace, and the row then has no badge.
        const state = codespace && codespaceState(codespace.state);
        return (
          <button
            key={repo.fullName}
            type="button"
            onClick={() => onOpen(repo, codespace)}
            className="flex h-8 w-full items-center gap-2 rounded-md px-2 text-left hover:bg-fill-ghost-hover"
          >
            <Icon icon={repo.private ? Lock : BookMarked} className="text-muted" />
            <span className="min-w-0 flex-1 truncate">{repo.fullName}</span>
            {state && <Badge tone={state.tone}>{state.label}</Badge>}
          </button>
        );
      })}
      {hidden > 0 && (
        <p className="px-2 py-1.5 text-muted text-sm">{hidden} more: type to narrow the list.</p>
      )}
    </div>
  );
}
