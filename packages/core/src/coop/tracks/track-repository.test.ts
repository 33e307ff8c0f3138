/*
 * These tests run real git in a temporary workspace. `tracked` makes a repository with one commit
 * and a track in a worktree beside it, and the tests then merge, compare and remove that track.
 * They check both what the functions return and what git itself reports afterwards about branches,
 * worktrees and status.
 */
import { execFileSync } from "node:child_process";
import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { trialWorkspace } from "../../workspaces/trial-workspace.ts";
import { trackBranch } from "./track-name.ts";
import {
  addTrack,
  MAX_TRACK_DIFF,
  mergeTrack,
  removeTrack,
  trackDiff,
} from "./track-repository.ts";

const author = { name: "Ada", email: "ada@example.org" };

/** A repository with one commit, and a track that starts there. */
async function tracked() {
  const machine = await trialWorkspace({ "shop/notes.md": "milk\n" });
  const folder = { ...machine, root: join(machine.root, "shop") };
  const gitIn = (cwd: string, ...args: string[]) => {
    // The identity goes along with each command, so commits work on a machine where git has none
    // configured.
    const identity = ["-c", "user.name=Ada", "-c", "user.email=ada@example.org"];
    const options = { cwd, encoding: "utf8", stdio: "pipe" } as const;
    return execFileSync("git", [...identity, ...args], options).trim();
  };
  const git = (...args: string[]) => gitIn(folder.root, ...args);
  // Named here because a test merges `main` by name, while git's default branch depends on the
  // machine.
  git("init", "--quiet", "--initial-branch=main");
  git("add", ".");
  git("commit", "--quiet", "-m", "Notes");
  const path = join(machine.root, "track");
  const branch = "velmora/track-eve-1";
  const base = await addTrack(folder, branch, path);
  const track = { ...folder, root: path };
  const merge = { branch, message: "Eve’s track", author };
  return { folder, track, git, gitIn, path, branch, base, merge };
}

test("a track that can’t be merged leaves the folder as it was", async () => {
  const { folder, track, git, base, merge } = await tracked();
  const notes = (root: string) => join(root, "notes.md");
  // Left uncommitted, and still it conflicts below, so `mergeTrack` takes in changes that nobody
  // committed.
  writeFileSync(notes(track.root), "bread\n");
  writeFileSync(notes(folder.root), "butter\n");
  git("commit", "--quiet", "-am", "Butter");
  const conflict = mergeTrack(folder, track, merge);
  await expect(conflict).rejects.toThrow(
    /^It doesn’t merge cleanly, so nothing changed: .*CONFLICT \(content\)/,
  );
  expect([readFileSync(notes(folder.root), "utf8"), git("status", "--short")]).toEqual([
    ...["butter\n", ""],
  ]);
  expect((await trackDiff(track, base)).diff).toContain("-milk\n+bread\n");

  // A merge that the host is in the middle of is none of the track's.
  git("switch", "--quiet", "-c", "other", base);
  // "jam" here and "butter" on `main` both replace the same "milk" line, so the merge below stops
  // halfway and stays open.
  writeFileSync(notes(folder.root), "jam\n");
  git("commit", "--quiet", "-am", "Jam");
  expect(() => git("merge", "main")).toThrow();
  await expect(mergeTrack(folder, track, merge)).rejects.toThrow("another merge");
  // `UU` marks a file that both sides changed and that isn't resolved yet: the host's own merge is
  // still open.
  expect(git("status", "--short")).toBe("UU notes.md");
});

test("a track is merged as it is, and goes even when its tree was deleted by hand", async () => {
  const { folder, track, git, gitIn, path, branch, base, merge } = await tracked();
  // The file alone is as long as the limit, so with the headers and the plus sign the diff is
  // certain to exceed it.
  writeFileSync(join(path, "long.txt"), "x".repeat(MAX_TRACK_DIFF));
  gitIn(path, "add", ".");
  gitIn(path, "commit", "--quiet", "-m", "By the agent");
  expect(await trackDiff(track, base)).toMatchObject({ base, truncated: true });
  await mergeTrack(folder, track, merge);
  // No commit named "Eve’s track" appears, since the agent had committed everything.
  expect(git("log", "--format=%s", branch)).toBe("By the agent\nNotes");
  expect(git("log", "-1", "--format=%an %s")).toBe(`Ada Merge branch '${branch}'`);

  // Git still lists the worktree after its folder is gone, so `removeTrack` has to clear that
  // entry as well as the branch.
  rmSync(path, { recursive: true });
  await removeTrack(folder, branch, path);
  expect([git("worktree", "list").split("\n").length, git("branch", "--list", branch)]).toEqual([
    ...[1, ""],
  ]);
});

test("a track’s branch is named after who asked for it", () => {
  // Without hyphens and cut to ten characters this gives `3f2b9c1e8d`. In the names below, "í" is
  // outside a to z and becomes a hyphen, while "☀ --" shrinks to one hyphen, which is trimmed away
  // and leaves "guest".
  const id = "3f2b9c1e-8d4a-4b6f-9e21-7c5d0a1b2c3d";
  expect(trackBranch("Río Team 2", id)).toBe("velmora/track-r-o-team-2-3f2b9c1e8d");
  expect(trackBranch("☀ --", id)).toBe("velmora/track-guest-3f2b9c1e8d");
});
