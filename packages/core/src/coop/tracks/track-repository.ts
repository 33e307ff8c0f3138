/** A track's own working tree beside the host's folder. All of this fails with a `GitError`. */
import type { WorkspaceDiff } from "@velmora/protocol/workspace-view";
import { cutText } from "../../cut-text.ts";
import type { CommitAuthor } from "../../workspaces/git/operations.ts";
import { GitError, run } from "../../workspaces/git/run-command.ts";
import type { Workspace } from "../../workspaces/workspace.ts";

const TIMEOUT_MS = 120_000;
export const MAX_TRACK_DIFF = 400_000;
const REASON_LINES = 6;

const git = (folder: Workspace, ...args: readonly string[]) =>
  run(folder, ["git", ...args], { timeoutMs: TIMEOUT_MS });
const look = (folder: Workspace, ...args: readonly string[]) =>
  run(folder, ["git", ...args], { timeoutMs: TIMEOUT_MS, looks: true });

/** Answers the commit from which the track starts. */
export async function addTrack(folder: Workspace, branch: string, path: string): Promise<string> {
  const head = await git(folder, "rev-parse", "HEAD").catch(() => {
    throw new GitError("Parallel tracks need a git repository with at least one commit.");
  });
  const base = head.trim();
  await git(folder, "worktree", "add", "-b", branch, "--", path, base);
  return base;
}

/** All that the track changed, new files too. */
export async function trackDiff(track: Workspace, base: string): Promise<WorkspaceDiff> {
  await look(track, "add", "-A");
  // A repository's configuration can name programs that show files in another way.
  const diff = await look(track, "diff", "--cached", "--no-ext-diff", "--no-textconv", base, "--");
  return { diff: cutText(diff, MAX_TRACK_DIFF), truncated: diff.length > MAX_TRACK_DIFF, base };
}

export interface TrackMerge {
  readonly branch: string;
  readonly message: string;
  readonly author: CommitAuthor;
}

/** Commits what the track has left, and merges it into the folder, or leaves that as it was. */
export async function mergeTrack(
  folder: Workspace,
  track: Workspace,
  { branch, message, author: { name, email } }: TrackMerge,
): Promise<void> {
  const identity = [
    ...(name ? ["-c", `user.name=${name}`] : []),
    ...(email ? ["-c", `user.email=${email}`] : []),
  ];
  await git(track, "add", "-A");
  if ((await git(track, "diff", "--cached", "--name-only", "--no-ext-diff")) !== "") {
    await git(track, ...identity, "commit", "-q", "-m", message);
  }

  if (await isMerging(folder)) {
    throw notMerged("the folder has another merge that isn’t finished.");
  }
  await git(folder, ...identity, "merge", "--no-ff", "--no-edit", branch).catch(async (error) => {
    if (await isMerging(folder)) await git(folder, "merge", "--abort").catch(() => {});
    const reason = error instanceof GitError ? error.message : "git failed.";
    throw notMerged(reason.split("\n").slice(0, REASON_LINES).join(" "));
  });
}

export async function removeTrack(folder: Workspace, branch: string, path: string): Promise<void> {
  await git(folder, "worktree", "remove", "--force", "--", path).catch(() =>
    // Somebody deleted the working tree by hand.
    git(folder, "worktree", "prune"),
  );
  await git(folder, "branch", "-D", "--", branch).catch(() => {});
}

/** A merge that the host began is theirs to end: undoing it would lose their work. */
const isMerging = (folder: Workspace): Promise<boolean> =>
  git(folder, "rev-parse", "--verify", "--quiet", "MERGE_HEAD").then(
    () => true,
    () => false,
  );

const notMerged = (reason: string) =>
  new GitError(`It doesn’t merge cleanly, so nothing changed: ${reason}`);
