/*
 * Joins a folder's git status and its diff into one list of files, and lets the person stage files
 * or reject single hunks. The diff text is parsed, then merged with the status into files, from
 * which the staging counts, the checkbox and the sections are derived. Staging, rejecting and the
 * git bar share one git action, so each sees the others' progress, and after each run the folder's
 * queries are fetched anew, which brings the new state into the list.
 */
import type { DiffCompare } from "@velmora/protocol/workspace-view";
import { useMemo } from "react";
import { pluralCount } from "../../client/plural-count.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useGitStatus, useWorkspaceDiff } from "../../client/workspace-queries.ts";
import { changedFiles } from "../../conversation/diff/changed-files.ts";
import { ChangedFilesNav } from "../../conversation/diff/changed-files-nav.tsx";
import { FileDiffSection } from "../../conversation/diff/file-diff-section.tsx";
import { hunkPatch, parseUnifiedDiff } from "../../conversation/diff/unified-diff.ts";
import { Checkbox } from "../../kit/checkbox.tsx";
import { PaneError, PaneLoading } from "../pane-note.tsx";
import { GitBar } from "./git-bar.tsx";
import { useGitAction } from "./use-git-action.ts";

export interface ChangeListProps {
  workspaceId: string;
  sessionId: string;
  compare?: DiffCompare;
  showsFiles?: boolean;
  /** For guests: only what the session changed, to read. */
  sessionOnly?: boolean;
}

/** What changed in a folder, file by file, and what git can do with it. */
export function ChangeList(props: ChangeListProps) {
  const {
    workspaceId,
    sessionId,
    compare = "head",
    showsFiles = false,
    sessionOnly = false,
  } = props;
  // This and the hooks below must stay above the early returns, so that each render calls them in
  // the same order.
  const git = useGitAction(workspaceId);
  const status = useGitStatus(sessionOnly ? null : workspaceId);
  const diff = useWorkspaceDiff(workspaceId, compare, sessionId);
  // Parsing is repeated only when the diff text changes, not on each render that a pending action
  // causes.
  const diffs = useMemo(() => parseUnifiedDiff(diff.data?.diff ?? ""), [diff.data?.diff]);

  const error = status.error ?? diff.error;
  if (error) return <PaneError error={error} />;
  // Null is a finished answer, a folder without a repository, so only undefined counts as loading.
  // With `sessionOnly` the status is not waited for.
  if (!diff.data || (!sessionOnly && status.data === undefined))
    return <PaneLoading label="Loading changes" />;

  const files = changedFiles(compare, status.data ?? null, diffs);
  // A null `staged` means that staging does not apply to the file, which is different from false,
  // not staged.
  const stageable = files.filter(({ staged }) => staged !== null);
  const staged = stageable.filter((file) => file.staged);
  // Also true when nothing can be staged (0 of 0), but the checkbox is not drawn then.
  const isAllStaged = staged.length === stageable.length;
  const busy = git.pending !== null;
  const stage = (paths: string[], on: boolean) =>
    git.run("stage", () => rpcClient.call("git.stage", { workspaceId, paths, staged: on }));
  // Hunks can be rejected only in the comparisons "head" and "session"; for "staged" and "base"
  // the sections get no handler.
  const canReject = !sessionOnly && (compare === "head" || compare === "session");

  return (
    <>
      {status.data && <GitBar workspaceId={workspaceId} status={status.data} git={git} />}
      {!status.data && git.error && (
        <p role="alert" className="px-3 py-2 whitespace-pre-wrap text-danger-text text-sm">
          {git.error}
        </p>
      )}
      {files.length === 0 ? (
        <p className="m-auto p-6 text-muted">No changes to show</p>
      ) : (
        <div className="flex min-h-0 flex-1 flex-col gap-2.5 overflow-y-auto p-3">
          <div className="flex items-center gap-2 text-secondary text-sm">
            {stageable.length > 0 && (
              <Checkbox
                aria-label={isAllStaged ? "Unstage all" : "Stage all"}
                checked={isAllStaged}
                indeterminate={staged.length > 0 && !isAllStaged}
                disabled={busy}
                onCheckedChange={() => {
                  // With 1 of 3 files staged the box is indeterminate and a click stages the other
                  // 2. With 3 of 3 it unstages all 3.
                  const changing = isAllStaged
                    ? stageable
                    : stageable.filter((file) => !file.staged);
                  void stage(
                    changing.map(({ path }) => path),
                    !isAllStaged,
                  );
                }}
              />
            )}
            {pluralCount(files.length, "changed file")}
            {compare === "head" && staged.length > 0 && ` · ${staged.length} staged`}
          </div>
          {showsFiles && <ChangedFilesNav files={files} />}
          {files.map((file) => (
            <FileDiffSection
              key={file.path}
              file={file}
              busy={busy}
              onStage={(on) => void stage([file.path], on)}
              onReject={
                canReject
                  ? (hunk) => {
                      // A file can be listed without a parsed diff, and then there is no hunk to
                      // build a patch from.
                      if (!file.diff) return;
                      const patch = hunkPatch(file.diff, hunk);
                      void git.run("reject", () =>
                        rpcClient.call("git.revertHunk", { workspaceId, patch }),
                      );
                    }
                  : undefined
              }
            />
          ))}
          {diff.data.truncated && (
            <p className="text-muted text-sm">The diff is too large to show in full.</p>
          )}
        </div>
      )}
    </>
  );
}
