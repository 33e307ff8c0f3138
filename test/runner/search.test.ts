/*
 * Checks how a runner finds files by name and by content, in a workspace that `beforeAll` writes
 * once for each reach. The ages, ignore rules and links given there decide nearly every expected
 * list, so a file added there can change several tests. Tests that need odd files put them in a
 * folder of their own. They run in order on the same workspace, so such a folder must be gone
 * before a later search of the whole root.
 */
import { mkdir, rm, symlink, utimes, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { RunnerErrorCode } from "@velmora/protocol/runner";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { RunnerFixture, reaches } from "./start-runner.ts";

describe.each(reaches)("search over %s", (reach) => {
  let runner: RunnerFixture;
  const path = (name: string) => join(runner.root, name);
  // Cuts the root and the slash after it. Lines of grep content begin with the same absolute path,
  // so this shortens them too.
  const names = (paths: readonly string[] = []) =>
    paths.map((found) => found.slice(runner.root.length + 1));

  beforeAll(async () => {
    runner = await RunnerFixture.start(reach);
    // From the oldest to the newest.
    const files = {
      ".gitignore": "dist/\n/.claude\n*.log\n",
      "src/a.ts": "import x\nlet Alpha = 1;\nend\n",
      "src/deep/b.tsx": "let beta;\r\nlet alphabet;\r\n",
      "src/deep/.env": "ALPHA=1",
      "dist/out.ts": "alpha",
      "x.log": "alpha",
      ".git/config.ts": "alpha",
      ".claude/rules/style.md": "alpha",
      ".claude/rules/old.log": "alpha",
      "readme.md": `one\n\n${"x".repeat(3_000)} alpha\n\ntwo\nalpha`,
    };
    await runner.write(files);
    // The index serves as the time in seconds, so `.gitignore` gets 0, `src/a.ts` 1 and
    // `readme.md` 9.
    for (const [age, name] of Object.keys(files).entries()) await utimes(path(name), age, age);
    // Glob lists this link under its own name, while grep reports the text only under `readme.md`.
    await symlink("readme.md", path("CLAUDE.md"));
    await writeFile(join(runner.outside, "secret.md"), "alpha");
    // The folder behind this link holds a match for "alpha". No expected list names it, so a
    // search that follows the link out of the root fails these tests.
    await symlink(runner.outside, path("out"));
  });
  afterAll(() => runner.stop());

  test("fs.glob finds files that git would show, the newest first", async () => {
    const cases = [
      [
        "**/*",
        ["readme.md", "CLAUDE.md", "src/deep/.env", "src/deep/b.tsx", "src/a.ts", ".gitignore"],
      ],
      ["*.md", ["CLAUDE.md", "readme.md"]],
      ["src/**/*.{ts,tsx}", ["src/deep/b.tsx", "src/a.ts"]],
      ["./src/a.ts", ["src/a.ts"]],
      [path("src/*"), ["src/a.ts"]],
      ["dist/*", []],
      ["nothing/**", []],
    ] as const;
    for (const [pattern, expected] of cases) {
      const { files, truncated } = await runner.call("fs.glob", { pattern, limit: 10 });
      // Both sides are sorted, so these cases settle which files are found but not their order.
      // The pattern stands on both sides to name the case that fails.
      expect([pattern, names(files).sort()]).toEqual([pattern, [...expected].sort()]);
      expect(truncated).toBe(false);
    }
    // This is where order counts. Of the two files that git would show, `src/deep/b.tsx` has time
    // 2 and `src/a.ts` 1, so the first fills the limit and the second makes the answer truncated.
    // `dist/out.ts` is newer still, but ignored.
    const newest = await runner.call("fs.glob", { pattern: "**/*.ts*", limit: 1 });
    expect([names(newest.files), newest.truncated]).toEqual([["src/deep/b.tsx"], true]);
  });

  test("fs.glob searches an ignored folder that is named", async () => {
    const found = await runner.call("fs.glob", { pattern: "**/*", cwd: ".claude/rules" });
    expect(names(found.files)).toContain(".claude/rules/style.md");
    const missing = runner.call("fs.glob", { pattern: "*", cwd: "nothing" });
    await expect(missing).rejects.toMatchObject({ data: { code: "ENOENT" } });
    const above = runner.call("fs.glob", { pattern: "../outside/*" });
    await expect(above).rejects.toMatchObject({ code: RunnerErrorCode.PathOutsideWorkspace });
  });

  test("links that lead nowhere or never end don't stop a search", async () => {
    await runner.write({ "hostile/a": "alpha" });
    // The target is relative to the link's own folder, so the link points at itself.
    await symlink("loop", path("hostile/loop"));
    // Reading this to its end would never finish, and a search looks for ignore rules under just
    // this name.
    await symlink("/dev/zero", path("hostile/.gitignore"));
    const found = await runner.call("fs.glob", { pattern: "hostile/**" });
    expect(names(found.files)).toEqual(["hostile/a"]);
    const search = { pattern: "alpha", path: "hostile" };
    expect(names((await runner.call("fs.grep", search)).files)).toEqual(["hostile/a"]);
    // Left in place, `hostile/a` would raise the totals that the next test expects from 2 files to
    // 3.
    await rm(path("hostile"), { recursive: true });
  });

  test("fs.grep lists files, counts and lines", async () => {
    const pattern = "alpha";
    const totals = { numFiles: 2, numMatches: 3, truncated: false };
    const files = await runner.call("fs.grep", { pattern });
    expect(files).toEqual({ files: [path("readme.md"), path("src/deep/b.tsx")], ...totals });
    const counts = [
      { path: path("readme.md"), count: 2 },
      { path: path("src/deep/b.tsx"), count: 1 },
    ];
    expect(await runner.call("fs.grep", { pattern, outputMode: "count" })).toEqual({
      counts,
      ...totals,
    });

    const content = { pattern, outputMode: "content" } as const;
    const all = await runner.call("fs.grep", { ...content, before: 1 });
    expect(names(all.lines)).toEqual([
      "readme.md-2-",
      `readme.md:3:${"x".repeat(1_999)}…`,
      "readme.md-5-two",
      "readme.md:6:alpha",
      "src/deep/b.tsx-1-let beta;",
      "src/deep/b.tsx:2:let alphabet;",
    ]);
    const plain = {
      ...content,
      path: "src/a.ts",
      caseInsensitive: true,
      lineNumbers: false,
      after: 1,
    };
    expect(names((await runner.call("fs.grep", plain)).lines)).toEqual([
      "src/a.ts:let Alpha = 1;",
      "src/a.ts-end",
    ]);
    // The limit counts lines here: three match, two are returned.
    const limited = await runner.call("fs.grep", { ...content, headLimit: 2 });
    expect([limited.lines?.length, limited.truncated]).toEqual([2, true]);
  });

  test("fs.grep is narrowed by path, glob and type", async () => {
    const cases = [
      [{ glob: "*.{ts,tsx} !deep" }, ["src/a.ts"]],
      [{ glob: "!*.md !.env" }, ["src/a.ts", "src/deep/b.tsx"]],
      [{ glob: "src/deep/**" }, ["src/deep/.env", "src/deep/b.tsx"]],
      [{ glob: "deep/*", path: "src" }, ["src/deep/.env", "src/deep/b.tsx"]],
      [{ type: "ts", headLimit: 0 }, ["src/a.ts", "src/deep/b.tsx"]],
      [{ path: ".claude", type: "md" }, [".claude/rules/style.md"]],
      [{ path: "x.log" }, ["x.log"]],
    ] as const;
    for (const [options, expected] of cases) {
      const answer = await runner.call("fs.grep", { pattern: "(?i)alpha", ...options });
      // Only the answer is sorted, so the lists above must be written in sorted order.
      expect([options, names(answer.files).sort()]).toEqual([options, expected]);
    }
    // The match runs over a line break, and both lines it touches are reported as matches, with
    // colons.
    const spanning = { pattern: "Alpha.*end", multiline: true, outputMode: "content" } as const;
    expect(names((await runner.call("fs.grep", spanning)).lines)).toEqual([
      "src/a.ts:2:let Alpha = 1;",
      "src/a.ts:3:end",
    ]);
    for (const wrong of [{ pattern: "(" }, { pattern: "a", type: "nonsense" }]) {
      const call = runner.call("fs.grep", wrong);
      await expect(call).rejects.toMatchObject({ code: RunnerErrorCode.InvalidParams });
    }
  });

  test("a search that never ends neither delays others nor survives its cancelling", async () => {
    await mkdir(path("trap"));
    // Fifty letters without a "b" can be split into runs in 2^49 ways, and a backtracking engine
    // would try them all before it gives up.
    await writeFile(path("trap/a"), "a".repeat(50));
    const stop = new AbortController();
    const search = { pattern: "(a+)+b", path: "trap" };
    const endless = Array.from({ length: 9 }, () => runner.call("fs.grep", search, stop.signal));
    // Gathered before the abort, so that each rejection already has a handler when it comes.
    const outcomes = Promise.allSettled(endless);
    expect((await runner.call("fs.read", { path: "trap/a" })).size).toBe(50);
    stop.abort();
    expect((await outcomes).map(({ status }) => status)).toEqual(Array(9).fill("rejected"));
    // A simple search of the same folder has to work afterwards, so the nine cancelled ones may
    // not go on holding what a search needs.
    expect((await runner.call("fs.grep", { pattern: "a", path: "trap" })).numFiles).toBe(1);
  });
});
