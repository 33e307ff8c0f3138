/*
 * Looks at a folder through the workspace calls: its files, its text, its changes in git and the
 * changes of one session. Each test makes its own trial repository, and here holds what the calls
 * need to name that workspace. Many of the files sit just past a limit or on an edge case, so
 * their sizes and names are part of what is checked.
 */
import { rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { trialRepository } from "./trial-repository.ts";

test("people look through a folder, its files and their text", async () => {
  // C.txt is one line over what is shown, and huge.bin one byte over 16 MB. The null character
  // makes main.h binary, and noise.log is ignored by git.
  const { person, folder, here } = await trialRepository({
    ".gitignore": "*.log",
    "b.txt": "axb\na.b and A.B\r\n",
    "C.txt": `${"line\n".repeat(5001)}`,
    "src/app/main.c": "Foo\nfoo\n",
    "main.h": "\0",
    "docs/domain.txt": "",
    "noise.log": "foo",
    "shot.PNG": Buffer.from([1, 2]),
    "huge.bin": Buffer.alloc(16 * 1024 * 1024 + 1),
  });
  const ada = await person("ada");
  const list = async (dir: string) =>
    (await ada.call("workspaces.files", { ...here, dir })).map(({ path, kind }) => [path, kind]);
  // Folders come first, then files sorted without regard to case, which puts b.txt before C.txt.
  // The ignored noise.log is missing.
  const names = [".gitignore", "b.txt", "C.txt", "huge.bin", "main.h", "shot.PNG"];
  expect(await list("")).toEqual([
    ["docs", "dir"],
    ["src", "dir"],
    ...names.map((name) => [name, "file"]),
  ]);
  expect(await list("src/app")).toEqual([["src/app/main.c", "file"]]);

  const find = (query: string) => ada.call("workspaces.findFiles", { ...here, query });
  // Case doesn't matter. File names that begin with the query come before docs/domain.txt, which
  // has it in the middle.
  expect(await find("MAIN")).toEqual(["main.h", "src/app/main.c", "docs/domain.txt"]);
  // Written after the first search, whose list of files is still in use, so the last search here
  // doesn't find it.
  writeFileSync(join(folder.root, "main.new"), "");
  expect(await find("app/")).toEqual(["src/app/main.c"]);
  expect(await find("main.new")).toEqual([]);

  const read = (path: string) => ada.call("workspaces.readFile", { ...here, path });
  expect(await read("main.h")).toEqual({
    path: "main.h",
    content: null,
    truncated: false,
    size: 1,
  });
  // Of 5001 lines the first 5000 are returned, and truncated says that there was more.
  expect(await read("C.txt")).toMatchObject({ content: "line\n".repeat(5000), truncated: true });

  const bytes = (path: string) => ada.call("workspaces.fileBytes", { ...here, path });
  // The bytes 1 and 2 are "AQI=" in base64. The type is found although the ending is in capitals.
  expect(await bytes("shot.PNG")).toEqual({ dataBase64: "AQI=", mime: "image/png", size: 2 });
  expect(await bytes("b.txt")).toMatchObject({ mime: "application/octet-stream" });
  for (const [path, sentence] of [
    ["src", "src isn’t a file."],
    ["huge.bin", "huge.bin is larger than 16 MB; open it from its folder instead."],
  ] as const) {
    const refusal = { message: sentence, data: { code: "file_unavailable" } };
    await expect(bytes(path)).rejects.toMatchObject(refusal);
  }

  const grep = (query: string) => ada.call("workspaces.grep", { ...here, query });
  const match = (path: string, line: number, text: string) => ({ path, line, text });
  // The dot stands for itself: as a pattern, a.b would also match axb in the first line.
  expect(await grep("a.b")).toEqual({
    matches: [match("b.txt", 2, expect.stringMatching(/^a\.b and/))],
    truncated: false,
  });
  // A capital in the query makes case count, so "Foo" finds one line. In small letters "foo" finds
  // both Foo and foo, and nothing from the ignored noise.log.
  expect((await grep("Foo")).matches).toEqual([match("src/app/main.c", 1, "Foo")]);
  expect((await grep("foo")).matches).toHaveLength(2);
  // C.txt alone has 5001 matching lines, and the search stops at 300.
  const many = await grep("line");
  expect([many.matches.length, many.truncated]).toEqual([300, true]);

  await expect(
    ada.call("workspaces.files", { workspaceId: "other", dir: "" }),
  ).rejects.toMatchObject({ data: { code: "workspace_unavailable" } });
});

test("changes are shown against the last commit, the index and the default branch", async () => {
  const { person, folder, git, here } = await trialRepository({ "old name.txt": "1\n2\n3\n" });
  const ada = await person("ada");
  const status = () => ada.call("workspaces.gitStatus", here);
  const diff = (more: object) => ada.call("workspaces.diff", { ...here, ...more });
  // Takes the old name from each header: "diff --git a/old name.txt b/new ünï.txt" gives "old
  // name.txt". A diff without headers gives an empty list.
  const files = (text: string) => text.match(/(?<=^diff --git a\/).*(?= b\/)/gm) ?? [];

  const untracked = { path: "old name.txt", status: "untracked", staged: false };
  expect(await status()).toEqual({ branch: "main", upstream: null, files: [untracked] });
  // Before the first commit there is no base, yet the untracked file is shown. Against the default
  // branch there is nothing to compare, so that diff is empty.
  const first = await diff({});
  expect([files(first.diff), first.base]).toEqual([["old name.txt"], null]);
  expect(await diff({ compare: "base" })).toEqual({ diff: "", truncated: false, base: null });

  git("add", ".");
  git("commit", "--quiet", "-m", "Start");
  // With --track the new branch follows main, so the two commits made on it count as two ahead.
  git("switch", "--quiet", "-c", "idea", "--track");
  git("commit", "--quiet", "--allow-empty", "-m", "Go on");
  writeFileSync(join(folder.root, "committed.txt"), "");
  git("add", ".");
  git("commit", "--quiet", "-m", "Go further");
  // The name has a space and letters beyond ASCII, which git quotes in its output by default. The
  // rename is staged, and the line added next is not.
  git("mv", "old name.txt", "new ünï.txt");
  writeFileSync(join(folder.root, "new ünï.txt"), "1\n2\n3\n4\n");
  // A file of this name must not be taken for the commit, nor the other way round.
  writeFileSync(join(folder.root, "HEAD"), "x\n");
  expect(await status()).toEqual({
    branch: "idea",
    upstream: { ahead: 2, behind: 0 },
    files: [
      { path: "new ünï.txt", status: "renamed", staged: true },
      { path: "HEAD", status: "untracked", staged: false },
    ],
  });
  // committed.txt is already part of the last commit, so it's missing here and turns up against
  // main below.
  const head = await diff({ compare: "head" });
  expect([files(head.diff), head.base]).toEqual([["old name.txt", "HEAD"], "HEAD"]);
  // The untracked HEAD isn't in the index, so the rename is all that is staged.
  expect(files((await diff({ compare: "staged" })).diff)).toEqual(["old name.txt"]);
  const base = await diff({ compare: "base" });
  expect([files(base.diff), base.base]).toEqual([
    ["committed.txt", "old name.txt", "HEAD"],
    "main",
  ]);
  expect(files((await diff({ path: "HEAD" })).diff)).toEqual(["HEAD"]);

  // Without a repository the calls answer with null and an empty diff; they don't fail.
  rmSync(join(folder.root, ".git"), { recursive: true });
  expect(await status()).toBeNull();
  expect(await diff({})).toEqual({ diff: "", truncated: false, base: null });
});

test("guests of a session see what it changed, and nothing else", async () => {
  const { services, person, folder, here } = await trialRepository({ "a.txt": "new\n" });
  const ada = await person("ada");
  const bob = await person("bob");
  const userId = services.accounts.list().find(({ name }) => name === "ada")?.id ?? "";
  const { id: sessionId } = await services.sessions.create({ mode: "code", userId, ...here });
  const changes = { ...here, sessionId, compare: "session" } as const;
  const earlier = (name: string, before: string | null) => ({
    path: join(folder.root, name),
    before: async () => before,
  });
  // Stands in for what the session saved before its changes. a.txt has new text on disk, while the
  // other two files don't exist there. A null means that the file didn't exist before the session
  // either.
  vi.spyOn(services.checkpoints, "firstVersions").mockResolvedValue([
    earlier("a.txt", "old\n"),
    earlier("made and deleted", null),
    earlier("long", "x\n".repeat(200_000)),
  ]);
  const { diff } = await ada.call("workspaces.diff", { ...changes, path: "a.txt" });
  expect(diff).toContain("a.txt\n@@ -1,1 +1,1 @@\n-old\n+new\n");
  const whole = await ada.call("workspaces.diff", changes);
  // With the part about a.txt taken out, the rest begins at long. The file that was made and
  // deleted again leaves nothing in the diff.
  expect(whole.diff.replace(diff, "")).toMatch(/^diff --git a\/long b\/long\ndeleted file/);
  await expect(ada.call("workspaces.diff", { ...here, compare: "session" })).rejects.toMatchObject({
    message: "Say which session’s changes to show.",
  });

  // Until bob takes part in the session, it is reported as not found, not as forbidden.
  await expect(bob.call("workspaces.diff", changes)).rejects.toMatchObject({
    data: { code: "not_found" },
  });
  const place = { id: "p", name: "Bob", role: "viewer" };
  // Makes bob a viewer of the session, which is enough to see the same diff as ada.
  Object.assign(services.coop, { participantOfUser: () => place });
  expect(await bob.call("workspaces.diff", changes)).toEqual(whole);
  // Each case changes one thing about the request that just worked. An undefined compare
  // overwrites "session" in the spread, so a guest has to ask for the session's changes by name.
  for (const more of [{ compare: "head" }, { compare: undefined }, { workspaceId: "w" }] as const) {
    await expect(bob.call("workspaces.diff", { ...changes, ...more })).rejects.toMatchObject({
      message: "Guests see the changes this session made.",
      data: { code: "forbidden" },
    });
  }
});
