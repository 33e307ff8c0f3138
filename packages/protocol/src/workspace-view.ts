import { z } from "zod";

/** One entry of a folder listing. */
export const WorkspaceEntry = z.object({
  name: z.string(),
  /** Relative to the workspace's root, with forward slashes on every platform. */
  path: z.string(),
  kind: z.enum(["file", "dir", "symlink"]),
  size: z.number(),
});
export type WorkspaceEntry = z.infer<typeof WorkspaceEntry>;

export const WorkspaceFile = z.object({
  path: z.string(),
  /** Null for a binary file. */
  content: z.string().nullable(),
  truncated: z.boolean(),
  /** Of the whole file. */
  size: z.number(),
});
export type WorkspaceFile = z.infer<typeof WorkspaceFile>;

export const GitFileStatus = z.object({
  /** Relative to the repository; the new path of a renamed file. */
  path: z.string(),
  status: z.enum(["modified", "added", "deleted", "renamed", "untracked", "conflicted"]),
  staged: z.boolean(),
});
export type GitFileStatus = z.infer<typeof GitFileStatus>;

export const GitStatus = z.object({
  /** Null on a detached head. */
  branch: z.string().nullable(),
  upstream: z.object({ ahead: z.number(), behind: z.number() }).nullable(),
  files: z.array(GitFileStatus),
});
export type GitStatus = z.infer<typeof GitStatus>;

/**
 * What a diff compares with: the last commit, the index, where the branch left the default branch,
 * or the files as they were before one session's own edits.
 */
export const DiffCompare = z.enum(["head", "staged", "base", "session"]);
export type DiffCompare = z.infer<typeof DiffCompare>;

export const WorkspaceDiff = z.object({
  diff: z.string(),
  truncated: z.boolean(),
  /** What the changes start from. */
  base: z.string().nullable(),
});
export type WorkspaceDiff = z.infer<typeof WorkspaceDiff>;
