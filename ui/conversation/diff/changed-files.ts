/*
 * Combines Git's status list and the parsed diffs into one list of changed files. The status list
 * leads only when comparing with head; otherwise each entry is made from a diff, with its status
 * read from the diff's header.
 */
import type { DiffCompare, GitStatus } from "@velmora/protocol/workspace-view";
import type { FileDiff } from "./unified-diff.ts";

type Status = GitStatus["files"][number]["status"];

export interface ChangedFile {
  readonly path: string;
  readonly status: Status;
  /** Null where nothing is staged. */
  readonly staged: boolean | null;
  readonly diff: FileDiff | undefined;
}

export const gitStatusLetters: Readonly<Record<Status, string>> = {
  modified: "M",
  added: "A",
  deleted: "D",
  renamed: "R",
  untracked: "U",
  conflicted: "!",
};

/**
 * The `m` flag lets `^` match at the start of each header line. A header with none of the three
 * marks means a plain modification.
 */
export function diffFileStatus({ header }: FileDiff): Status {
  if (/^new file mode/m.test(header)) return "added";
  if (/^deleted file mode/m.test(header)) return "deleted";
  return /^rename from/m.test(header) ? "renamed" : "modified";
}

/**
 * Replaces what would have a meaning in a `#` selector: `src/app.ts` becomes
 * `diff-file-src_app_ts`.
 */
export const diffFileAnchor = (path: string) => `diff-file-${path.replace(/[^\w-]/g, "_")}`;

/** Git's own list where it tells what would be committed, else what the diff holds. */
export function changedFiles(
  compare: DiffCompare,
  status: GitStatus | null,
  diffs: readonly FileDiff[],
): ChangedFile[] {
  if (compare === "head" && status) {
    const byPath = new Map(diffs.map((diff) => [diff.path, diff]));
    // Keeps Git's order and its files without a diff, whose `diff` is then undefined.
    return status.files.map((file) => ({ ...file, diff: byPath.get(file.path) }));
  }
  return diffs.map((diff) => ({
    path: diff.path,
    status: diffFileStatus(diff),
    staged: compare === "staged" ? true : null,
    diff,
  }));
}
