/*
 * Runs the Glob and Grep tools against small trial workspaces and compares the exact text that a
 * model would get back. The first test builds one workspace and sends every search through the two
 * helpers, so its expectations depend on the file contents set up at its start. The second runs
 * two Grep tools over the same folder with different time limits, one search overlapping the
 * other.
 */
import { expect, test } from "vitest";
import { trialWorkspace } from "../../workspaces/trial-workspace.ts";
import { trialCall } from "../trial-call.ts";
import { createGrepTool } from "./grep-tool.ts";
import { createSearchTools } from "./search-tools.ts";

test("searches show paths below the root, and say when there is more", async () => {
  // 101 files are one more than the 100 matches that Glob lists, so this folder is just big enough
  // to bring up the note.
  const many = Array.from({ length: 101 }, (_, index) => [`many/${index}.log`, ""]);
  const tools = createSearchTools(
    await trialWorkspace({
      ...Object.fromEntries(many),
      "a.ts": "Foo\nbar\nfoo\n1\n2\n",
      "long.txt": "a line that matches\n".repeat(2_000),
    }),
  );
  const glob = async (pattern: string) => (await trialCall(tools, "Glob", { pattern })).text;
  const grep = async (pattern: string, options = {}) =>
    (await trialCall(tools, "Grep", { pattern, ...options })).text;

  expect(await glob("*.ts")).toBe("a.ts");
  expect(await glob("*.md")).toBe("No files found.");
  // 100 paths take 100 of these 102 lines; the other two belong to the note behind them.
  expect((await glob("many/*")).split("\n")).toHaveLength(102);
  expect(await glob("many/*")).toContain("[Only the 100 most recently modified matches are shown.");

  expect(await grep("foo")).toBe("Found 1 files\na.ts");
  expect(await grep("foo", { output_mode: "content", "-i": true })).toBe("a.ts:1:Foo\na.ts:3:foo");
  expect(await grep("foo", { output_mode: "content", "-C": 1, "-A": 2, "-n": false })).toBe(
    "a.ts-bar\na.ts:foo\na.ts-1\na.ts-2",
  );
  expect(await grep("foo", { output_mode: "count" })).toBe(
    "a.ts:1\n\n1 matching lines in 1 files.",
  );
  // An output mode given as `type` by mistake is still followed, and the answer says so.
  expect(await grep("foo", { type: "content" })).toMatch(
    /^a\.ts:3:foo\n\n\(`type` filters by file type.*"content" was used as output_mode\.\)$/,
  );
  expect(await grep("nothing", { output_mode: "content" })).toBe("No matches found.");
  // 2,000 lines of 20 characters make 40,000 before paths and numbers are added, so the result
  // must be cut. The first pattern shows that the cut falls at the end of a line.
  const long = await grep("matches", { output_mode: "content" });
  expect(long).toMatch(/:a line that matches\n\n\[Results truncated\./);
  expect(long.length).toBeLessThan(30_200);
});

test("a pattern that would take years is given up, and others search meanwhile", async () => {
  // The `!` keeps `$` from matching behind the run of 60 letters, so a backtracking search would
  // try some 2^59 ways to split it.
  const workspace = await trialWorkspace({ "a.txt": `${"a".repeat(60)}!\n` });
  const tools = [createGrepTool(workspace, 1_000)];
  // The expectation is attached before anything else is awaited: a rejection that came during the
  // other search would otherwise go unhandled.
  const endless = expect(trialCall(tools, "Grep", { pattern: "(a+)+$" })).rejects;
  const given = endless.toThrow("The search took too long and was stopped.");
  const patient = [createGrepTool(workspace, 50_000)];
  expect(await trialCall(patient, "Grep", { pattern: "a!" })).toMatchObject({
    text: expect.stringContaining("a.txt"),
  });
  await given;
});
