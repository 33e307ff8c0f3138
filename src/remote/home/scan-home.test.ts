/*
 * Tries out reading, scanning and watching a home folder on real files and links in a temporary
 * folder. `trialHome` lays out a small machine with the home folder inside it, so that tests can
 * also put files beside the home. The tests then check which paths `homeFs` opens, what `scanHome`
 * gathers and where it stops, and when `watchHome` calls back.
 */
import { mkdirSync, realpathSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { trialFiles } from "@velmora/core/extensions/trial-files";
import { trialFolder } from "@velmora/core/trial-folder";
import { HomeScan } from "@velmora/protocol/device-request";
import { expect, test, vi } from "vitest";
import { homeFs } from "./home-fs.ts";
import { scanHome } from "./scan-home.ts";
import { watchHome } from "./watch-home.ts";

/**
 * Repeats the check until it no longer throws, for at most ten seconds.
 */
const until = <Result>(check: () => Result) => vi.waitFor(check, 10_000);

const skill = "---\ndescription: Bakes\n---\nBake.";

function trialHome(files: Record<string, string>) {
  // Resolved first because the temporary folder may itself be reached through a link, and expected
  // paths are compared with resolved ones.
  const machine = realpathSync(trialFolder());
  const home = join(machine, "ada");
  mkdirSync(home);
  trialFiles(home, files);
  return { machine, home, at: (path: string) => join(home, path) };
}

test("a server reads definitions and Markdown, and never what is secret", async () => {
  const { machine, home, at } = trialHome({
    ".claude/skills/bake/SKILL.md": skill,
    ".claude/settings.json": "{}",
    ".claude/projects/old.md": "Secret",
    ".ssh/notes.md": "Secret",
    "notes/plan.md": "Plan",
    "notes/plan.txt": "Plan",
    "vault/key.md": "Secret",
  });
  trialFiles(machine, { "work/sew/SKILL.md": skill, "work/plan.md": "Plan", "work/key": "Secret" });
  // Three links with different outcomes: a skill kept outside the home may be read, a link to a
  // secret folder may not, and a secret folder that is itself a link makes its target secret too.
  symlinkSync(join(machine, "work/sew"), at(".claude/skills/sew"));
  symlinkSync(at(".ssh"), at(".claude/skills/keys"));
  symlinkSync(at("vault"), at(".gnupg"));
  const { read, list } = homeFs(home);

  for (const path of [
    "notes/plan.md",
    ".claude/skills/bake/SKILL.md",
    ".claude/skills/sew/SKILL.md",
  ])
    expect(await read(at(path))).toMatch(/Plan|Bake/);
  // The name "keys" is still listed, since listing a folder doesn't judge where its entries lead.
  // Only opening it does, as checked below.
  expect(await list(at(".claude/skills"))).toEqual(["bake", "keys", "sew"]);
  expect(await list(at(".claude/skills/sew"))).toEqual(["SKILL.md"]);
  // Refused for different reasons: not Markdown and in no allowed folder, secret by path, secret
  // by the target of a link, or outside the home.
  for (const path of [
    "notes/plan.txt",
    "notes",
    ".claude/settings.json",
    ".claude/projects/old.md",
    ".ssh/notes.md",
    ".claude/skills/keys/notes.md",
    "vault/key.md",
    ".claude/skills/../../.ssh/notes.md",
    "../work/plan.md",
  ]) {
    expect([path, await read(at(path))]).toEqual([path, null]);
  }
  // A relative path is refused even though the same file can be read by its absolute path.
  expect(await read("notes/plan.md")).toBeNull();
  // The text is shortened to `.claude/skills/key`, which doesn't exist. Following the link before
  // the ".." would lead to `work/key` and give away its text.
  expect(await read(`${at(".claude/skills/sew")}/../key`)).toBeNull();
  // Markdown in "notes" can be read by path, yet the folder isn't listed: only the folders of
  // definitions and plugins are.
  for (const path of ["notes", ".ssh", ".claude", ".claude/skills/keys"]) {
    expect([path, await list(at(path))]).toEqual([path, []]);
  }
});

test("a scan holds all that makes definitions, and no more text than a server takes", async () => {
  const rule = "Bash(ls)";
  // The home path is known only after `trialHome`, so a placeholder stands here until the plugin
  // list is written.
  const installPath = "{home}/.claude/plugins/cache/tools";
  const { home, at } = trialHome({
    ".velmora/skills/bake/SKILL.md": skill,
    ".velmora/commands/sew.md": "Sew.",
    ".agents/skills/big/SKILL.md": `${skill}${"x".repeat(300_000)}`,
    ".claude/agents/tester.md": skill,
    ".claude/CLAUDE.md": "Be brief.",
    ".claude/plugins/cache/tools/skills/dig/SKILL.md": skill,
    ".claude/settings.json": JSON.stringify({
      permissions: { allow: [rule, 3], deny: "x" },
      enabledPlugins: { a: true, b: "yes" },
      hooks: { PreToolUse: 1 },
      env: { API_KEY: "secret" },
    }),
  });
  const plugins = { "tools@market": [{ installPath: installPath.replace("{home}", home) }] };
  const installed = JSON.stringify({ version: 2, plugins });
  trialFiles(home, { ".claude/plugins/installed_plugins.json": installed });
  // Parsing with the protocol's schema also checks that the scan has the form a server accepts.
  const scan = HomeScan.parse(await scanHome(home));
  expect(scan).toMatchObject({ home, sep: "/" });
  // Only well-formed parts remain: the 3 among the rules, the text given for `deny`, the "yes" of
  // plugin b and the malformed hooks are dropped without losing the rest.
  expect(scan.settings).toEqual({
    permissions: { allow: [rule], ask: [], deny: [] },
    enabledPlugins: { a: true },
  });
  expect(scan.dirs[at(".velmora/skills")]).toEqual(["bake"]);
  expect(scan.real[at(".velmora/skills/bake")]).toBe(at(".velmora/skills/bake"));
  // Null stands for a file that was asked for and gave no text: the big skill exceeds 262_144
  // bytes, and VELMORA.md doesn't exist.
  expect(scan.files).toMatchObject({
    [at(".velmora/commands/sew.md")]: "Sew.",
    [at(".agents/skills/big/SKILL.md")]: null,
    [at(".claude/agents/tester.md")]: skill,
    [at(".claude/CLAUDE.md")]: "Be brief.",
    [at(".velmora/VELMORA.md")]: null,
    [at(".claude/plugins/cache/tools/skills/dig/SKILL.md")]: skill,
  });
  expect(JSON.stringify(scan)).not.toContain("API_KEY");

  // Seventy files of 262_144 characters make 18_350_080, more than the 16_777_216 a scan may hold,
  // so the last ones must come back as null.
  const large = Array.from({ length: 70 }, (_, index) => [
    `.claude/commands/c${index}.md`,
    "x".repeat(262_144),
  ]);
  trialFiles(home, Object.fromEntries(large));
  const { files } = await scanHome(home);
  const chars = Object.values(files).reduce((sum, text) => sum + (text?.length ?? 0), 0);
  expect(chars).toBeGreaterThanOrEqual(16_777_216);
  // A file is read whole as long as any allowance is left, so the total can pass the limit, but by
  // less than one file of the largest size.
  expect(chars).toBeLessThan(16_777_216 + 262_144);
});

test("a change of what a scan reads is told once", async () => {
  const { home } = trialHome({ ".claude/skills/bake/SKILL.md": skill });
  const changed = vi.fn();
  const stop = watchHome(home, changed);
  // The log lies in no watched folder. The new agent and the changed skill follow each other
  // closely and count as one burst.
  trialFiles(home, { ".claude/projects/log.md": "x", ".velmora/agents/new.md": skill });
  trialFiles(home, { ".claude/skills/bake/SKILL.md": `${skill} Slowly.` });
  await until(() => expect(changed).toHaveBeenCalledOnce());
  stop();
});
