/*
 * Checks what the discoverers of skills, commands and agents make of files on disk. `start` writes
 * a test's files into a trial folder and lays three sources over it, project, global and plugin,
 * in that order; the results show who wins a name and what is left out. Tables of front matter go
 * straight to `parseAgent` and `parseSkill`, and a pipe and a huge file show that reading gives up
 * with a warning.
 */
import { execFileSync } from "node:child_process";
import { symlinkSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { trialFolder } from "../trial-folder.ts";
import { trialWorkspace } from "../workspaces/trial-workspace.ts";
import { discoverAgents, parseAgent } from "./discover-agents.ts";
import { discoverCommands } from "./discover-commands.ts";
import { discoverSkills, parseSkill } from "./discover-skills.ts";
import type { ExtensionSource } from "./extension-source.ts";
import { hostFs } from "./host-fs.ts";
import { trialFiles } from "./trial-files.ts";
import { workspaceFs } from "./workspace-fs.ts";

/** The sources are the folders `a` and `b`, and a plugin's. */
function start(files: Readonly<Record<string, string>>) {
  const folder = trialFolder();
  trialFiles(folder, files);
  const place = { fs: hostFs, location: "host" } as const;
  // `gone` is never created, so a missing root must do no harm. The plugin's root is the whole
  // trial folder, which makes a `SKILL.md` at its top the plugin's own skill.
  const sources: ExtensionSource[] = [
    { ...place, scope: "project", roots: [join(folder, "gone"), join(folder, "a")] },
    { ...place, scope: "global", roots: [join(folder, "b")] },
    {
      ...place,
      scope: "plugin",
      roots: [join(folder, "p")],
      plugin: { name: "kit", root: folder },
    },
  ];
  return { folder, sources };
}

/**
 * `more` stands before the description, so broken lines in it show whether what follows is still
 * read.
 */
const about = (description: string, more = "") => `---\n${more}description: ${description}\n---\n`;

test("the first definition of a name counts, and a linked folder only once", async () => {
  const { folder, sources } = start({
    "a/pdf/SKILL.md": about("first"),
    "a/silent/SKILL.md": "# Silent\n",
    "a/plain/SKILL.md": "# Plain\n\nSays what\nit does.\n\nAnd more.",
    "a/.hidden/SKILL.md": about("hidden"),
    "b/pdf/SKILL.md": about("second"),
    "b/other/SKILL.md": about("of another name", "name: xlsx\n"),
    "p/pdf/SKILL.md": about("the plugin’s"),
    "SKILL.md": about("the plugin itself"),
  });
  // `silent` has only a heading, so neither it nor this link gives a skill.
  symlinkSync(join(folder, "a/silent"), join(folder, "b/again"));
  // Leads to the folder of `xlsx`, already met in `b`; counted again, it would come out as
  // `kit:xlsx`.
  symlinkSync(join(folder, "b/other"), join(folder, "p/linked"));
  const skills = await discoverSkills(sources);
  // `b/pdf` loses to `a/pdf`, while the plugin's has the prefix `kit:` and clashes with neither.
  // The plugin itself comes last and takes the plugin's name in place of a folder's, hence
  // `kit:kit`.
  expect(skills.map(({ name, description, scope }) => [name, description, scope])).toEqual([
    ["pdf", "first", "project"],
    ["plain", "Says what it does.", "project"],
    ["xlsx", "of another name", "global"],
    ["kit:pdf", "the plugin’s", "plugin"],
    ["kit:kit", "the plugin itself", "plugin"],
  ]);
  expect(skills[3]).toMatchObject({ dir: join(folder, "p/pdf"), pluginRoot: folder });
});

test.each(["here", "in a folder"])(
  "what is no text of reasonable length %s is left out, with a warning",
  async (place) => {
    const workspace = await trialWorkspace({
      "good/SKILL.md": about("good"),
      "pipe/a": "",
      "huge/a": "",
    });
    const path = (name: string) => join(workspace.root, name, "SKILL.md");
    // Opening a pipe that nobody writes to would wait for ever, so it has to be recognised before
    // it is read.
    execFileSync("mkfifo", [path("pipe")]);
    writeFileSync(path("huge"), "");
    // Gives the file a length of 3 GB without writing that much.
    truncateSync(path("huge"), 3e9);
    const fs = place === "here" ? hostFs : workspaceFs(workspace);
    const source = { fs, location: "host", scope: "project", roots: [workspace.root] } as const;
    const warnings: string[] = [];
    const skills = await discoverSkills([source], (message) => warnings.push(message));
    expect(skills.map(({ name }) => name)).toEqual(["good"]);
    // Sorted, so that the order of the reads doesn't matter; the dot before `SKILL` fits either
    // path separator.
    expect(warnings.toSorted()).toEqual([
      expect.stringMatching(/^The skill in .*huge.SKILL\.md is left out: .*large/),
      expect.stringMatching(/^The skill in .*pipe.SKILL\.md is left out: .*regular file/),
    ]);
  },
);

test("commands lie in files, or one folder deeper, and are described by their first line", async () => {
  const long = "x".repeat(121);
  const { sources } = start({
    "a/git/commit.md": "\n## Review the diff\nCarefully.",
    "a/git/deep/er.md": "too deep",
    "a/two words.md": "no name",
    "a/.draft.md": "hidden",
    "a/long.md": `---\ndescription: ${long}\nargument-hint: "[file]"\n---\n`,
    "b/commit.md": "taken",
    "p/git/commit.md": "",
  });
  const commands = await discoverCommands(sources);
  // `a/git/commit.md` comes before `b/commit.md` and takes the name `commit`. The plugin's empty
  // file is still a command, with an empty description.
  expect(
    commands.map(({ name, description, argumentHint }) => [name, description, argumentHint]),
  ).toEqual([
    ["commit", "Review the diff", undefined],
    ["long", `${"x".repeat(117)}...`, "[file]"],
    ["kit:commit", "", undefined],
  ]);
});

test("agents need a description and a name of their own", async () => {
  const { sources } = start({
    "a/general-purpose.md": about("built in"),
    "a/Critic.md": about("reads\n  closely", "name: critic\n"),
    "a/No Name.md": about("nameless"),
    "a/sub/other.md": about("too deep"),
    "p/general-purpose.md": about("the plugin’s"),
  });
  const agents = await discoverAgents(sources);
  // `general-purpose` is kept back only without a prefix, so the plugin's passes. `Critic` won't
  // do as a name, but its front matter gives one that does; `No Name` has nothing else, and `sub`
  // isn't entered.
  expect(agents.map(({ name, description }) => [name, description])).toEqual([
    ["critic", "reads closely"],
    ["kit:general-purpose", "the plugin’s"],
  ]);
});

// The empty name after the last comma is dropped, a `*` among the tools allows them all, turns are
// rounded down, and 0 turns becomes null.
test.each<[front: string, facts: object]>([
  ["tools: Read, Grep,", { tools: ["Read", "Grep"] }],
  ['tools: [Read, 3, "*"]', { tools: null }],
  ["disallowedTools: [Bash]", { tools: null, disallowedTools: ["Bash"] }],
  ["model: inherit\nmaxTurns: 2.9", { model: null, maxTurns: 2 }],
  ["model: opus\nmaxTurns: 0", { model: "opus", maxTurns: null }],
])("an agent with %j", async (front, facts) => {
  expect(await parseAgent(about("x", `${front}\n`), "critic")).toMatchObject(facts);
});

test.each<[limits: string, facts: object]>([
  ["tools: Read, Grep # to look", { tools: ["Read", "Grep"] }],
  ["tools:\n  - Read\n  - 'Grep'\nmodel: opus", { tools: ["Read", "Grep"], model: "opus" }],
  ['disallowedTools: [Bash, "Write"]\nmaxTurns: 3', { disallowedTools: ["Bash", "Write"] }],
])("an agent whose description isn’t YAML keeps its limits: %j", async (limits, facts) => {
  // The second colon makes the description invalid as YAML, so only simple lines are read;
  // comments, lists and quotes in the limits must still come out right.
  const text = about("Use it: always", `${limits}\n`);
  expect(await parseAgent(text, "critic")).toMatchObject({
    description: "Use it: always",
    ...facts,
  });
});

test("an agent whose limits can’t be read is left out, with a warning", async () => {
  const limits = {
    map: "disallowedTools: { Bash: true }",
    number: "tools: 3",
    nested: "a: b: c\n  tools: Read",
    strange: "a: b: c\ndisallowedTools: [[Bash]]",
    words: "maxTurns: few",
  };
  // Each has a good description, so its limit is the only reason to leave it out.
  const files = Object.entries(limits).map(([name, text]) => [
    `a/${name}.md`,
    about("x", `${text}\n`),
  ]);
  const { folder, sources } = start({ ...Object.fromEntries(files), "a/good.md": about("x") });
  const warnings: string[] = [];
  const agents = await discoverAgents(sources, (message) => warnings.push(message));
  expect(agents.map(({ name }) => name)).toEqual(["good"]);
  expect(warnings).toHaveLength(files.length);
  expect(warnings).toContain(
    `The agent in ${join(folder, "a/words.md")} is left out: its “maxTurns” can’t be read.`,
  );
});

const INVALID = "The frontmatter isn’t valid YAML; only its simple lines were read.";

test.each<[front: string, facts: object]>([
  ["name: pdf\ndescription: a\n  b", { name: "pdf", description: "a b", warnings: [] }],
  [
    "name: My Skill\ndescription: a",
    {
      name: "pdf",
      warnings: [
        "“My Skill” isn't a valid skill name (lowercase letters, digits and hyphens); using the folder name.",
      ],
    },
  ],
  [
    "name: doc\ndescription: a",
    { name: "doc", warnings: ["The name “doc” differs from its folder “pdf”."] },
  ],
  [
    "disable-model-invocation: truename: pdf\nuser-invocable: false\ndescription: a",
    { disableModelInvocation: true, userInvocable: false, warnings: [] },
  ],
  [
    "description: >\n  Use it: always\n  and more\n\n  not this\nkey: a: b\nname: 'pdf'",
    { description: "Use it: always and more", warnings: [INVALID] },
  ],
  ["description: 3", { none: true }],
])("a skill with %j", async (front, facts) => {
  // `toMatchObject` needs an object, so a null result becomes one with `none`. The fences have
  // Windows line ends, which must not hide the front matter.
  const skill = (await parseSkill(`---\r\n${front}\r\n---`, "pdf")) ?? { none: true };
  expect(skill).toMatchObject(facts);
});

test("front matter that takes too long to read doesn’t hold up everybody", async () => {
  // The same key 40,000 times isn't valid YAML, so the description must come from the simple
  // lines; the empty name falls back to the folder's without a warning.
  const text = `---\n${"name:\n".repeat(40_000)}description: a\n---\n`;
  const started = performance.now();
  expect(await parseSkill(text, "pdf")).toMatchObject({ description: "a", warnings: [INVALID] });
  expect(performance.now() - started).toBeLessThan(5000);
});
