/*
 * Runs the settings and the prompt context of a folder against a trial workspace whose files the
 * tests change on disk. Where the age of a cached read matters, the test hands in its own clock
 * and moves `time` by hand, so five seconds pass without waiting. The other tests use the default
 * clock and rely on a written rule clearing the cache.
 */
import { execFileSync } from "node:child_process";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { trialWorkspace } from "../trial-workspace.ts";
import type { Workspace } from "../workspace.ts";
import { codeContext } from "./code-context.ts";
import { ProjectSettings } from "./project-settings.ts";

const json = (value: unknown) => JSON.stringify(value);
const allowing = (...allow: unknown[]) => json({ permissions: { allow } });
const LOCAL = ".velmora/settings.local.json";

test("a trusted folder’s rules and hooks hold in the order of its files", async () => {
  const hooks = { Stop: [{ hooks: [{ type: "command", command: "true" }] }] };
  // The files also carry entries that must add nothing: the number 1 in a list, `null` as a whole
  // file, a string where a list belongs, and a text that breaks off.
  const workspace = await trialWorkspace({
    ".velmora/settings.json": json({ permissions: { allow: ["A", 1], deny: ["D"] }, hooks }),
    [LOCAL]: "null",
    ".claude/settings.json": json({ permissions: { allow: ["C"], ask: "no list" }, hooks: {} }),
    ".claude/settings.local.json": "{",
  });
  let time = 0;
  const settings = new ProjectSettings(() => time);
  const rules = (...allow: string[]) => ({ allow, ask: [], deny: ["D"] });
  expect(await settings.rules(workspace, true)).toEqual(rules("A", "C"));
  expect(await settings.hooks(workspace, true)).toEqual([hooks]);
  // Asking without the Claude Code files can't reuse the read from just before, although no time
  // has passed, because the flag is different.
  expect(await settings.rules(workspace, false)).toEqual(rules("A"));

  writeFileSync(join(workspace.root, LOCAL), allowing("B"));
  expect(await settings.rules(workspace, false)).toEqual(rules("A"));
  // At an age of exactly 5,000 ms the read no longer counts as fresh, so B shows up only now.
  time += 5_000;
  expect(await settings.rules(workspace, false)).toEqual(rules("A", "B"));

  const untrusted = { ...workspace, trusted: false };
  expect(await settings.rules(untrusted, true)).toEqual({ allow: [], ask: [], deny: [] });
  expect(await settings.hooks(untrusted, true)).toEqual([]);
});

test("a folder’s limits hold while nobody can read them, and nothing does before they were", async () => {
  const rules = json({ permissions: { deny: ["D"] } });
  const folder = await trialWorkspace({ ".velmora/settings.json": rules });
  let isLost = false;
  const call: Workspace["runner"]["call"] = (...request) =>
    isLost ? Promise.reject(new Error("The connection was lost.")) : folder.runner.call(...request);
  // One copy serves all reads, since remembered texts belong to the workspace object; a new copy
  // for each call would start with none.
  const workspace = { ...folder, runner: { ...folder.runner, call } };
  let time = 0;
  const settings = new ProjectSettings(() => time);
  const denied = async () => (await settings.rules(workspace, false)).deny;
  expect(await denied()).toEqual(["D"]);
  // In the first round the read itself fails; in the second it works but finds JSON without its
  // last brace. The clock moves each time, or the cache would answer instead.
  for (const isNowLost of [true, false]) {
    time += 5_000;
    isLost = isNowLost;
    // Somebody is in the middle of writing it.
    writeFileSync(join(workspace.root, ".velmora/settings.json"), rules.slice(0, -1));
    expect(await denied()).toEqual(["D"]);
  }

  isLost = true;
  // A new instance remembers no text, so it has to fail instead of reporting that nothing is
  // denied.
  const unread = new ProjectSettings().rules(workspace, false);
  await expect(unread).rejects.toThrow(
    /^The rules of .* can’t be read now: The connection was lost/,
  );
});

test("rules are remembered at once, each once, and stay out of git", async () => {
  const workspace = await trialWorkspace();
  execFileSync("git", ["init", "--quiet"], { cwd: workspace.root });
  const exclude = join(workspace.root, ".git", "info", "exclude");
  // Without a line end after `*.log`, the added entry must bring one, or both would become a
  // single pattern.
  writeFileSync(exclude, "*.log");
  const settings = new ProjectSettings();
  // Fills the cache, so the later check also proves that remembering a rule drops it.
  expect((await settings.rules(workspace, false)).allow).toEqual([]);
  // Writes to one folder wait for each other. Side by side they would start from the same text; in
  // turn, the third finds A there and writes nothing.
  await Promise.all(["A", "B", "A"].map((rule) => settings.rememberRule(workspace, rule)));
  expect((await settings.rules(workspace, false)).allow).toEqual(["A", "B"]);
  const text = readFileSync(join(workspace.root, LOCAL), "utf8");
  expect(text).toBe(`${JSON.stringify({ permissions: { allow: ["A", "B"] } }, null, 2)}\n`);
  expect(readFileSync(exclude, "utf8")).toBe(`*.log\n${LOCAL}\n`);
});

test("what else the local settings say survives, and what can’t be read stays as it is", async () => {
  const workspace = await trialWorkspace({ [LOCAL]: "" });
  const path = join(workspace.root, LOCAL);
  const settings = new ProjectSettings();
  // `allow` is no list here, so it gives way to a new one, while `model` and `deny` are kept.
  writeFileSync(path, json({ model: "m", permissions: { allow: "all", deny: ["D"] } }));
  await settings.rememberRule(workspace, "A");
  expect(JSON.parse(readFileSync(path, "utf8"))).toEqual({
    model: "m",
    permissions: { allow: ["A"], deny: ["D"] },
  });
  // A comment, a list instead of an object, and a raw NUL character.
  for (const text of ["{ // mine\n}", "[]", '{"a":"\0"}']) {
    writeFileSync(path, text);
    await expect(settings.rememberRule(workspace, "A")).rejects.toThrow();
    expect(readFileSync(path, "utf8")).toBe(text);
  }
});

test("only a trusted folder’s own instructions reach the prompt", async () => {
  const workspace = await trialWorkspace({
    "AGENTS.md": "Be brief. @more.md",
    "more.md": "Be kind.",
    ".claude/rules/a.md": "Be quick.",
    ".git/HEAD": "",
  });
  const options = {
    kind: "a folder",
    scratch: false,
    additionalDirectories: [],
    host: { read: async () => null, readAncestors: async () => [], listMarkdown: async () => [] },
    home: workspace.home,
    globals: [{ path: "own", kind: "personal" as const, content: "Be nice." }],
    claudeCode: true,
  };
  const told = async (trusted: boolean) => {
    const { instructions, ...facts } = await codeContext({ ...workspace, trusted }, options);
    return { ...facts, texts: instructions.map(({ content }) => content) };
  };
  const { root, os, shell } = workspace;
  const { kind, scratch, additionalDirectories } = options;
  const facts = { kind, scratch, root, additionalDirectories, git: true, platform: os, shell };
  const texts = ["Be nice.", "Be brief. @more.md", "Be kind.", "Be quick."];
  expect(await told(true)).toEqual({ workspace: facts, texts });
  // Trust decides about the instructions alone; the facts, `git` among them, stay the same.
  expect(await told(false)).toEqual({ workspace: facts, texts: ["Be nice."] });
});
