/*
 * Puts four questions to git at once and condenses the answers into facts for a prompt. Each
 * failure becomes null on its own, so one doesn't discard the others.
 */
import type { RepositoryFacts } from "../../prompts/turn-note.ts";
import { git } from "../view/ask-git.ts";
import type { Workspace } from "../workspace.ts";
import { submoduleOptions } from "./git-program.ts";

const SNAPSHOT_TIMEOUT_MS = 5_000;

/** Where the repository stands, in short; null without one, or without a commit. */
export async function repositorySnapshot(workspace: Workspace): Promise<RepositoryFacts | null> {
  const ask = async (...args: string[]) => {
    const answer = await git(workspace, args, SNAPSHOT_TIMEOUT_MS);
    return answer?.exitCode === 0 ? answer.stdout : null;
  };
  const [branch, status, log, remoteHead] = await Promise.all([
    ask("rev-parse", "--abbrev-ref", "HEAD"),
    ask("status", "--porcelain", ...submoduleOptions(workspace)),
    ask("log", "-5", "--format=%s"),
    ask("symbolic-ref", "--short", "refs/remotes/origin/HEAD"),
  ]);
  // Without a log or a remote head the snapshot still stands, with no subjects or "unknown" as
  // default branch.
  if (branch === null || status === null) return null;
  return {
    branch: branch.trim(),
    defaultBranch: remoteHead?.trim().replace(/^origin\//, "") || "unknown",
    changed: lines(status).length,
    subjects: lines(log ?? ""),
  };
}

/**
 * Output ends in a line feed, so "a\nb\n" splits into three pieces but counts as two.
 */
const lines = (text: string) => text.split("\n").filter((line) => line !== "");
