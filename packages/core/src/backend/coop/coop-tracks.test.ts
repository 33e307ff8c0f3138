/*
 * Takes parallel tracks through a real git repository and a real runner, from a guest's request to
 * the merge and the cleanup. The helper prepares the repository, a desktop host and an admitted
 * guest; the model's replies are scripted. The test follows one track until it is closed, then
 * leaves a second one open to see that deleting the session removes it.
 */
import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, realpathSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Rule } from "@velmora/testkit/model-server/script";
import { expect, test } from "vitest";
import { buildRunner } from "../../../../runner/scripts/build.ts";
import { trialFolder } from "../../trial-folder.ts";
import { trialHost, until } from "./trial-guests.ts";

/** A desktop app whose person shares a Code session in a repository with a guest. */
async function sharedRepository(rules: readonly Rule[]) {
  // Resolves symbolic links, so that the folder has the same path that git reports.
  const machine = realpathSync(trialFolder());
  const runnerDir = join(machine, "builds");
  await buildRunner(runnerDir);
  const root = join(machine, "shop");
  mkdirSync(root);
  const git = (...args: string[]) =>
    execFileSync("git", args, { cwd: root, encoding: "utf8", stdio: "pipe" }).trim();
  const commit = (text: string) => {
    writeFileSync(join(root, "notes.md"), text);
    git("add", ".");
    git("commit", "--quiet", "-m", "Notes");
  };
  // The repository has no commit yet on purpose: the test first checks that a track is refused
  // without one.
  git("init", "--quiet", "--initial-branch=main");
  git("config", "user.name", "Ada");
  git("config", "user.email", "ada@example.org");

  const host = await trialHost(rules, { surface: "desktop", runnerDir });
  const ada = await host.person("Ada");
  const { id: workspaceId } = await ada.call("workspaces.addLocal", { path: root });
  const session = await ada.call("sessions.create", {
    ...({ mode: "code", model: "ours/scripted", permissionMode: "acceptEdits" } as const),
    workspaceId,
  });
  const here = { sessionId: session.id };
  // The accent and the spaces test how a name becomes part of a branch: "Río Team 2" turns into
  // "r-o-team-2".
  const eve = host.guest("Río Team 2");
  const link = await eve.connect((await ada.call("coop.invite", here)).url);
  await link.hello();
  await ada.call("coop.admit", { ...here, knockId: eve.keyId, allow: true });
  return { ...host, root, git, commit, ada, here, link, eve };
}

test("a guest's track is worked on in a tree of its own, shown, merged and closed", async () => {
  const write = { file_path: "plan.md", content: "Sell bread\n" };
  const { root, git, commit, ada, here, link, services } = await sharedRepository([
    { match: { last: "Plan it", use: 1 }, reply: [{ call: "Write", args: write }] },
    { reply: [{ text: "Done." }] },
  ]);
  await expect(link.call("coop.track", { task: "Plan it" })).rejects.toThrow(
    "Parallel tracks need a git repository with at least one commit.",
  );
  commit("Buy milk\n");

  const started = await link.call("coop.track", { task: "Plan it" });
  expect(started).toMatchObject({
    title: "Río Team 2’s track: Plan it",
    branch: expect.stringMatching(/^velmora\/track-r-o-team-2-[a-z0-9]{10}$/),
  });
  const track = { ...here, trackId: started.id };
  // The agent works in the background, and merging is refused while it does, so the test waits for
  // "done".
  await until(async () =>
    expect(await ada.call("coop.tracks", here)).toMatchObject([{ id: started.id, status: "done" }]),
  );
  const { diff } = await link.call("coop.trackDiff", { trackId: started.id });
  expect(diff).toContain("+Sell bread");
  // Until the merge, the new file exists only in the track's own working tree.
  expect(existsSync(join(root, "plan.md"))).toBe(false);

  expect(await ada.call("coop.mergeTrack", track)).toMatchObject({ status: "merged" });
  expect(readFileSync(join(root, "plan.md"), "utf8")).toBe("Sell bread\n");
  // The body of the commit names the guest; its subject is the track's title.
  expect(git("log", "-1", "--format=%b", started.branch)).toBe("A co-op track by Río Team 2.");
  await expect(ada.call("coop.mergeTrack", track)).rejects.toThrow("That track is merged already.");

  await ada.call("coop.closeTrack", track);
  // Closing twice is allowed: the second call finds the track closed and returns.
  await ada.call("coop.closeTrack", track);
  // One line is left, for the repository's own working tree. The track's branch and its workspace
  // entry are gone as well.
  expect(git("worktree", "list").split("\n")).toHaveLength(1);
  expect(git("branch", "--format=%(refname:short)")).toBe("main");
  expect(await ada.call("workspaces.list", {})).toHaveLength(1);
  await expect(ada.call("coop.trackDiff", track)).rejects.toThrow("That track was closed.");

  // This track is neither merged nor closed, so only the deletion of the session can remove its
  // tree.
  await link.call("coop.track", { task: "Plan more" });
  expect(git("worktree", "list").split("\n")).toHaveLength(2);
  await ada.call("sessions.delete", { id: here.sessionId });
  expect(git("worktree", "list").split("\n")).toHaveLength(1);
  expect(services.chat.activity().background).toBe(0);
});
