/** What people do with a folder's repository. All of it fails with a `GitError`. */
import { defaultBranch } from "../view/default-branch.ts";
import type { Workspace } from "../workspace.ts";
import { filePathspec } from "./git-program.ts";
import { GitError, NETWORK_TIMEOUT_MS, run } from "./run-command.ts";

export interface BranchList {
  /** Null on a detached head. */
  readonly current: string | null;
  readonly branches: string[];
  /** The subject of the newest commit. */
  readonly lastCommit: string | null;
  readonly defaultBranch: string | null;
}

export interface CommitAuthor {
  readonly name: string;
  readonly email: string;
}

export interface PullRequest {
  readonly title: string;
  readonly body: string;
  readonly base?: string | undefined;
}

export async function branches(workspace: Workspace): Promise<BranchList> {
  // Git's own short names aren't those of the branches where a tag has the same one.
  const look = (...args: string[]) => run(workspace, ["git", ...args], { looks: true });
  const list = await look("branch", "--format=%(HEAD)%(refname)");
  // Without a branch, a line in parentheses tells where the head is.
  const found = list.matchAll(/^(.)refs\/heads\/(.+)$/gm);
  const heads = Array.from(found, ([, mark, name = ""]) => ({ isCurrent: mark === "*", name }));
  const subject = await look("log", "-1", "--format=%s").catch(() => "");
  return {
    current: heads.find(({ isCurrent }) => isCurrent)?.name ?? null,
    branches: heads.map(({ name }) => name),
    lastCommit: subject.trim() || null,
    defaultBranch: (await defaultBranch(workspace))?.name ?? null,
  };
}

export async function checkout(
  workspace: Workspace,
  branch: string,
  create: boolean,
): Promise<void> {
  if (branch.startsWith("-")) throw new GitError('Branch names cannot start with "-".');
  await run(workspace, ["git", "switch", ...(create ? ["-c"] : []), branch]);
}

/** Puts the files into the next commit, or takes them out of it. */
export async function stage(
  workspace: Workspace,
  paths: readonly string[],
  staged: boolean,
): Promise<void> {
  if (paths.length === 0) return;
  const action = staged ? ["add"] : ["reset", "-q"];
  // As arguments, the names of many files would be too long for the system.
  const fromInput = ["--pathspec-from-file=-", "--pathspec-file-nul"];
  const stdin = paths.map(filePathspec).join("\0");
  await run(workspace, ["git", ...action, ...fromInput], { stdin });
}

/** Commits what is staged, and answers the commit's short name. */
export async function commit(
  workspace: Workspace,
  message: string,
  { name, email }: CommitAuthor,
): Promise<string> {
  if (!message.trim()) throw new GitError("Write a commit message first.");
  const identity = [
    ...(name ? ["-c", `user.name=${name}`] : []),
    ...(email ? ["-c", `user.email=${email}`] : []),
  ];
  await run(workspace, ["git", ...identity, "commit", "-m", message]);
  return (await run(workspace, ["git", "rev-parse", "--short", "HEAD"])).trim();
}

export async function push(workspace: Workspace): Promise<void> {
  const { current } = await branches(workspace);
  if (current === null) throw new GitError("Check out a branch before pushing.");
  // The current branch under its own name; a name such as "+main" would mean more.
  const command = ["push", "--set-upstream", "origin", "HEAD"];
  await run(workspace, ["git", ...command], { timeoutMs: NETWORK_TIMEOUT_MS });
}

/** Takes back one hunk of one file, given as `git diff` writes it. */
export async function revertPatch(workspace: Workspace, patch: string): Promise<void> {
  const count = (start: RegExp) => patch.match(start)?.length ?? 0;
  if (count(/^diff --git /gm) !== 1 || count(/^@@ /gm) === 0) {
    throw new GitError("Send one file header and its hunk.");
  }
  const stdin = patch.endsWith("\n") ? patch : `${patch}\n`;
  const apply = (...where: string[]) =>
    run(workspace, ["git", "apply", "--reverse", ...where, "--whitespace=nowarn", "-"], { stdin });
  // The index may not hold the change: then it is only in the working tree.
  await apply("--index").catch(() => apply());
}

/** Answers the address of the new pull request. */
export async function createPullRequest(
  workspace: Workspace,
  { title, body, base }: PullRequest,
): Promise<string> {
  const about = ["--title", title, "--body", body, ...(base ? ["--base", base] : [])];
  const output = await run(workspace, ["gh", "pr", "create", ...about], {
    timeoutMs: NETWORK_TIMEOUT_MS,
  }).catch((error) => {
    throw isMissingProgram(error) ? new GitError(NO_GH) : error;
  });
  return output.trim().split("\n").at(-1) ?? "";
}

const NO_GH =
  "Opening a pull request needs the GitHub CLI (gh) on the machine with this workspace, signed in with `gh auth login`.";

const isMissingProgram = (error: unknown) =>
  error instanceof GitError &&
  /executable file not found|no such file|not found/i.test(error.message);
