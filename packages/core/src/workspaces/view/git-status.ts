import { Refusal } from "@velmora/protocol/refusal";
import type { GitFileStatus, GitStatus } from "@velmora/protocol/workspace-view";
import { submoduleOptions } from "../git/git-program.ts";
import type { Workspace } from "../workspace.ts";
import { git } from "./ask-git.ts";

/** Bare ones count as none, since their settings could name programs to run. */
const NO_REPOSITORY = /not a git repository|cannot use bare repository/i;

/** Null outside of a repository. Fails when git does, which then says why. */
export async function gitStatus(workspace: Workspace): Promise<GitStatus | null> {
  const status = ["status", "--porcelain=v2", "--branch", "-z", "--untracked-files=all"];
  const answer = await git(workspace, [...status, ...submoduleOptions(workspace)]);
  if (answer?.exitCode === 0) return parseStatus(answer.stdout);
  if (answer && NO_REPOSITORY.test(answer.stderr)) return null;
  const reason = answer?.stderr.trim() || "Git couldn’t be run in this folder.";
  throw new Refusal("git_failed", reason);
}

/** Reads the output of `git status --porcelain=v2 --branch -z`. */
function parseStatus(output: string): GitStatus {
  let branch: GitStatus["branch"] = null;
  let upstream: GitStatus["upstream"] = null;
  const files: GitFileStatus[] = [];
  const records = output.split("\0").values();
  for (const record of records) {
    if (record.startsWith("# branch.head ")) {
      const head = fieldsFrom(record, 2);
      branch = head === "(detached)" ? null : head;
    } else if (record.startsWith("# branch.ab ")) {
      const [ahead = 0, behind = 0] = fieldsFrom(record, 2).split(" ").map(Number);
      upstream = { ahead: Math.abs(ahead), behind: Math.abs(behind) };
    } else {
      const file = fileStatus(record);
      if (file) files.push(file);
      // The path that a renamed file had before is a record of its own.
      if (record.startsWith("2 ")) records.next();
    }
  }
  return { branch, upstream, files };
}

function fileStatus(record: string): GitFileStatus | null {
  const code = record.slice(2, 4);
  const staged = !code.startsWith(".");
  switch (record.slice(0, 2)) {
    case "1 ":
      return { path: fieldsFrom(record, 8), status: codeStatus(code), staged };
    case "2 ":
      return { path: fieldsFrom(record, 9), status: "renamed", staged };
    case "u ":
      return { path: fieldsFrom(record, 10), status: "conflicted", staged: false };
    case "? ":
      return { path: fieldsFrom(record, 1), status: "untracked", staged: false };
    default:
      return null;
  }
}

/** The rest of a record after so many fields: the last one may hold spaces. */
function fieldsFrom(record: string, count: number): string {
  let start = 0;
  for (let field = 0; field < count; field++) start = record.indexOf(" ", start) + 1;
  return record.slice(start);
}

/** Of the two letters for index and working tree, the second counts where there is one. */
function codeStatus(code: string): GitFileStatus["status"] {
  const [index, tree] = code;
  switch (tree === "." ? index : tree) {
    case "A":
      return "added";
    case "D":
      return "deleted";
    case "R":
      return "renamed";
    default:
      return "modified";
  }
}
