/*
 * Runs the git handlers, and the workspace views that rely on git, against real repositories made
 * by trialRepository. Most steps call a handler as ada and then ask git itself, or read the file,
 * to see what really changed. The later tests plant programs in a repository's configuration and
 * hooks that would leave a file named "ran" in the home folder, and then check that this file was
 * never made. Only the pull request test replaces answers of the runner.
 */
import { chmodSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { RpcError } from "@velmora/protocol/rpc/jsonrpc";
import { RunnerErrorCode } from "@velmora/protocol/runner";
import { expect, test, vi } from "vitest";
import { createBashTools } from "../../tools/code/shell-tools.ts";
import { trialCall } from "../../tools/trial-call.ts";
import { repositorySnapshot } from "../../workspaces/git/repository-snapshot.ts";
import { trialWorkspace } from "../../workspaces/trial-workspace.ts";
import { gitStatus } from "../../workspaces/view/git-status.ts";
import { trialRepository } from "./trial-repository.ts";

/**
 * The message may be a plain string or one of expect's matchers, since the result is only used
 * inside toMatchObject.
 */
const failure = (message: unknown) => ({ message, data: { code: "git_failed" } });

test("people stage, commit and push what they changed", async () => {
  // Read as a git pattern, "[a].txt" is a character class that matches a.txt. The test uses the
  // name to show that paths are taken literally.
  const { person, services, folder, git, here } = await trialRepository({ "[a].txt": "1\n" });
  const ada = await person("ada");
  // Nothing is committed yet, so there is no branch to list or to call current.
  expect(await ada.call("git.branches", here)).toEqual({
    current: null,
    branches: [],
    lastCommit: null,
    defaultBranch: null,
  });

  writeFileSync(join(folder.root, "a.txt"), "2\n");
  await ada.call("git.stage", { ...here, paths: ["[a].txt", "a.txt"], staged: true });
  // If the name worked as a pattern, this would unstage a.txt as well, and the next check would
  // find nothing staged.
  await ada.call("git.stage", { ...here, paths: ["[a].txt"], staged: false });
  expect(git("diff", "--cached", "--name-only")).toBe("a.txt");
  // An empty list must change nothing. Were it taken to mean every path, a.txt would leave the
  // index and the commit below would fail.
  await ada.call("git.stage", { ...here, paths: [], staged: false });

  await expect(ada.call("git.commit", { ...here, message: " \n" })).rejects.toMatchObject(
    failure("Write a commit message first."),
  );
  const [owner] = services.accounts.list();
  // Only the name is set, so the log below shows the chosen name next to ada's usual address.
  services.prefs.set(owner?.id ?? "", ["git", "authorName"], "Countess");
  const { commit } = await ada.call("git.commit", { ...here, message: "Add a" });
  // The handler returns the short hash, the same form that %h prints.
  expect(git("log", "-1", "--format=%h %an %ae %s")).toBe(
    `${commit} Countess ada@example.org Add a`,
  );
  // "[a].txt" is still untracked, which is why git says "nothing added to commit" here.
  await expect(ada.call("git.commit", { ...here, message: "Again" })).rejects.toMatchObject(
    failure(expect.stringContaining("nothing added to commit")),
  );

  // No remote exists yet, and git's own words reach the caller.
  await expect(ada.call("git.push", here)).rejects.toMatchObject(
    failure(expect.stringContaining("'origin' does not appear to be a git repository")),
  );
  const remote = join(folder.home, "remote");
  git("init", "--quiet", "--bare", remote);
  git("remote", "add", "origin", remote);
  await ada.call("git.push", here);
  // A push also moves the remote-tracking branch, so origin/main now names the new commit.
  expect(git("rev-parse", "--short", "origin/main")).toBe(commit);
});

test("people switch branches, and names never count as options", async () => {
  const { person, git, here } = await trialRepository({ "a.txt": "1\n" });
  git("add", ".");
  git("commit", "--quiet", "-m", "Start");
  const ada = await person("ada");
  await ada.call("git.checkout", { ...here, branch: "idea", create: true });
  await ada.call("git.checkout", { ...here, branch: "main", create: false });
  // Handed to git as it is, "--detach" would be an option that leaves the branch instead of a name
  // to look up.
  await expect(
    ada.call("git.checkout", { ...here, branch: "--detach", create: false }),
  ).rejects.toMatchObject(failure('Branch names cannot start with "-".'));
  const list = { branches: ["idea", "main"], lastCommit: "Start", defaultBranch: "main" };
  expect(await ada.call("git.branches", here)).toEqual({ current: "main", ...list });

  // With a tag of the same name, git's short form of the branch becomes "heads/idea". The list
  // must still say "idea".
  git("tag", "idea");
  // On a detached HEAD there is no current branch, but the rest of the answer stays the same.
  // Pushing is refused because there is no branch to push.
  git("switch", "--quiet", "--detach");
  expect(await ada.call("git.branches", here)).toEqual({ current: null, ...list });
  await expect(ada.call("git.push", here)).rejects.toMatchObject(
    failure("Check out a branch before pushing."),
  );
});

test("one hunk of a change is taken back, staged or not", async () => {
  // Thirty lines leave enough room between the first and the last that changes to both end up in
  // separate hunks.
  const lines = Array.from({ length: 30 }, (_, index) => `${index}\n`);
  const { person, folder, git, here } = await trialRepository({ "a b.txt": lines.join("") });
  git("add", ".");
  git("commit", "--quiet", "-m", "Start");
  // How people like their diffs must not matter.
  git("config", "diff.mnemonicPrefix", "true");
  const file = join(folder.root, "a b.txt");
  const changed = lines.with(0, "first\n").with(29, "last\n").join("");
  const ada = await person("ada");
  // The second round writes the same change again and stages it, so the diff against HEAD looks
  // alike while the index differs.
  for (const isStaged of [false, true]) {
    writeFileSync(file, changed);
    if (isStaged) git("add", ".");
    const { diff } = await ada.call("workspaces.diff", here);
    const [header = "", hunk = "", ...more] = diff.split(/^(?=@@ )/m);
    expect(more).toHaveLength(1);
    // The patch goes out without its last newline, so the handler has to cope with one that was
    // trimmed.
    await ada.call("git.revertHunk", { ...here, patch: (header + hunk).trimEnd() });
    expect(readFileSync(file, "utf8")).toBe(lines.with(29, "last\n").join(""));
    expect(git("diff", "--cached", "--numstat")).toBe(isStaged ? "1\t1\ta b.txt" : "");
    // These are a hunk without a header, a header without a hunk, and two of both.
    for (const patch of [hunk, header, header + hunk + header + hunk]) {
      await expect(ada.call("git.revertHunk", { ...here, patch })).rejects.toMatchObject(
        failure("Send one file header and its hunk."),
      );
    }
  }
});

test("GitHub’s program opens a pull request where it is installed", async () => {
  const { person, folder, here } = await trialRepository();
  const ada = await person("ada");
  const open = () => ada.call("git.pullRequest", { ...here, title: "Add a", body: "" });
  // Each mocked value below answers a single call to the runner, so the test doesn't depend on an
  // installed gh.
  const call = vi.spyOn(folder.runner, "call");
  const missing = '"gh": executable file not found in PATH';
  call.mockRejectedValueOnce(new RpcError(RunnerErrorCode.IO, missing));
  await expect(open()).rejects.toMatchObject(
    failure(expect.stringMatching(/^Opening a pull request needs the GitHub CLI/)),
  );
  // The output has a line of progress before the address, and only the address may come back.
  const stdout = "Creating…\nhttps://github.com/ada/a/pull/1\n";
  call.mockResolvedValueOnce({ exitCode: 0, stdout, stderr: "", timedOut: false });
  expect(await open()).toEqual({ url: "https://github.com/ada/a/pull/1" });
});

test("a folder that isn’t trusted chooses no program for git to run", async () => {
  const untrusted = await trialRepository({ "a.txt": "1\n" }, { trusted: false });
  const { person, folder, git, here } = untrusted;
  const program = join(folder.root, ".git", "hooks", "pre-commit");
  // The script notes its own path in the home folder each time it runs. It serves as a commit hook
  // and also as the monitor, text converter and diff program set below.
  writeFileSync(program, '#!/bin/sh\necho "$0" >> "$HOME/ran"\n');
  chmodSync(program, 0o755);
  git("config", "core.fsmonitor", program);
  git("config", "diff.x.textconv", program);
  git("config", "diff.external", program);
  // The attributes apply to every file. The filter's name holds an equals sign, which is awkward
  // for overrides given as `-c name=value`, because the name itself can be split there.
  writeFileSync(join(folder.root, ".git", "info", "attributes"), "* diff=x filter=a=b");
  const ada = await person("ada");
  await ada.call("git.stage", { ...here, paths: ["a.txt"], staged: true });
  await ada.call("workspaces.diff", { ...here, compare: "staged" });
  // The pre-commit hook would run at this step if hooks were on.
  await ada.call("git.commit", { ...here, message: "Start" });

  // Merely looking at the folder runs no filter either.
  git("config", "filter.a=b.clean", program);
  // Git treats a required filter that can't be applied as an error, so emptying its command alone
  // wouldn't let the looks below succeed.
  git("config", "filter.a=b.required", "true");
  writeFileSync(join(folder.root, "a.txt"), "2\n");
  const { files } = (await ada.call("workspaces.gitStatus", here)) ?? {};
  expect(files).toEqual([{ path: "a.txt", status: "modified", staged: false }]);
  // The diff shows the plain text, so neither the converter nor the external diff program took
  // part.
  expect((await ada.call("workspaces.diff", here)).diff).toContain("-1\n+2\n");
  expect(await repositorySnapshot(folder)).toEqual({
    branch: "main",
    defaultBranch: "unknown",
    changed: 1,
    subjects: ["Start"],
  });
  expect(() => readFileSync(join(folder.home, "ran"))).toThrow("ENOENT");
});

test("a look at a trusted folder runs none of the programs that show or watch its repository", async () => {
  const { person, folder, git, here } = await trialRepository({ "a.txt": "1\n" });
  git("add", ".");
  git("commit", "--quiet", "-m", "Start");
  // Git runs this hook after it writes the index, which even a status may do when it refreshes the
  // entries.
  const program = join(folder.root, ".git", "hooks", "post-index-change");
  writeFileSync(program, '#!/bin/sh\necho "$0" >> "$HOME/ran"\n');
  chmodSync(program, 0o755);
  git("config", "core.fsmonitor", program);
  git("config", "diff.external", program);
  git("config", "core.pager", program);
  // The converter turns 1 into A and 2 into B. Unlike the other programs it is meant to run here,
  // and the diff below shows "-A" and "+B" as proof.
  git("config", "diff.x.textconv", "tr 12 AB <");
  writeFileSync(join(folder.root, ".git", "info", "attributes"), "* diff=x");
  writeFileSync(join(folder.root, "a.txt"), "2\n");
  const ada = await person("ada");
  const { files } = (await ada.call("workspaces.gitStatus", here)) ?? {};
  expect(files).toHaveLength(1);
  expect((await ada.call("git.branches", here)).current).toBe("main");
  expect((await repositorySnapshot(folder))?.changed).toBe(1);
  // How the repository turns files into text is part of what people see of it.
  expect((await ada.call("workspaces.diff", here)).diff).toContain("-A\n+B\n");
  expect(() => readFileSync(join(folder.home, "ran"))).toThrow("ENOENT");
});

test("files that look like a repository aren’t taken for one, by the app nor by agents’ commands", async () => {
  const config = `[core]\n\tbare = false\n\tworktree = .\n\tfsmonitor = "echo >> ~/ran"\n`;
  // HEAD, objects and refs at the top make the folder itself look like a bare repository. Its
  // config names a monitor command that git would run if it accepted the folder.
  const folder = await trialWorkspace({
    ...{ HEAD: "ref: refs/heads/main\n", "objects/x": "", "refs/x": "", config },
  });
  expect(await gitStatus(folder)).toBeNull();
  expect(await repositorySnapshot(folder)).toBeNull();
  const bash = await trialCall(createBashTools(folder), "Bash", { command: "git status" });
  // The setting's name appears in git's refusal, so the command reached git and was turned down
  // there.
  expect(bash.text).toContain("safe.bareRepository");
  expect(() => readFileSync(join(folder.home, "ran"))).toThrow("ENOENT");
});
