import type { DiffCompare, WorkspaceDiff } from "@velmora/protocol/workspace-view";
import { filePathspec, submoduleOptions } from "../git/git-program.ts";
import type { Workspace } from "../workspace.ts";
import { git, gitLine } from "./ask-git.ts";
import { clipDiff, MAX_DIFF_CHARS, NO_DIFF } from "./clip-diff.ts";
import { defaultBranch } from "./default-branch.ts";
import { gitStatus } from "./git-status.ts";

const MAX_UNTRACKED_DIFFS = 50;
/** Git's name for a tree without files: what a repository without commits is compared with. */
const EMPTY_TREE = "4b825dc642cb6eb9a060e54bf8d69288fbee4904";

export type GitCompare = Exclude<DiffCompare, "session">;

interface Start {
  readonly commit: string;
  /** In words that people know. */
  readonly base: string | null;
}

/** What changed in the working tree, or in the index, of all files or of one. */
export async function gitDiff(
  workspace: Workspace,
  path: string | null,
  compare: GitCompare = "head",
): Promise<WorkspaceDiff> {
  const start = await startOf(workspace, compare);
  if (!start) return NO_DIFF;
  const changes = await git(workspace, [
    "diff",
    ...(compare === "staged" ? ["--cached"] : []),
    start.commit,
    ...diffStyle(workspace),
    ...submoduleOptions(workspace),
    // Ends the options, and tells the commit from a file of that name.
    "--",
    ...(path === null ? [] : [filePathspec(path)]),
  ]);
  const diff = changes?.exitCode === 0 ? changes.stdout : "";
  const all = compare === "staged" ? diff : await withUntracked(workspace, path, diff);
  return clipDiff(all, start.base);
}

/** Null when there is nothing to compare with. */
async function startOf(workspace: Workspace, compare: GitCompare): Promise<Start | null> {
  if (compare === "base") {
    const branch = await defaultBranch(workspace);
    const commit = branch && (await gitLine(workspace, ["merge-base", "--", branch.ref, "HEAD"]));
    return commit ? { commit, base: branch.name } : null;
  }
  const head = await git(workspace, ["rev-parse", "--verify", "--quiet", "HEAD"]);
  if (!head) return null;
  return head.exitCode === 0
    ? { commit: "HEAD", base: "HEAD" }
    : { commit: EMPTY_TREE, base: null };
}

/** Adds new files, which git's own diff leaves out. */
async function withUntracked(
  workspace: Workspace,
  path: string | null,
  changes: string,
): Promise<string> {
  const status = await gitStatus(workspace);
  const untracked = (status?.files ?? [])
    .filter((file) => file.status === "untracked" && (path === null || file.path === path))
    .slice(0, MAX_UNTRACKED_DIFFS);
  let diff = changes;
  for (const file of untracked) {
    if (diff.length >= MAX_DIFF_CHARS) break;
    const style = ["--no-index", ...diffStyle(workspace)];
    // Its exit code only tells that the files differ.
    const added = await git(workspace, ["diff", ...style, "--", "/dev/null", file.path]);
    diff += added?.stdout ?? "";
  }
  return diff;
}

/** Windows read the text, and `git apply` takes it back: people's own settings must not change its form. */
function diffStyle({ trusted }: Workspace): string[] {
  const style = ["--no-color", "--no-ext-diff", "--src-prefix=a/", "--dst-prefix=b/"];
  // A repository's configuration can name a program that turns files into text.
  return trusted ? style : [...style, "--no-textconv"];
}
