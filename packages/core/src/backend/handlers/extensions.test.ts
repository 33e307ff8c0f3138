/*
 * Checks where skills, commands and plugins are found, and how they are installed and removed.
 * start gives the first three tests a home folder in a temporary place, a scripted model and a
 * repository to install from; the last test has a trial device report a home folder instead. Most
 * expectations compare lists before and after one change, so the steps of a test can't be
 * reordered freely.
 */
import { readdirSync, readlinkSync, realpathSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { ScriptedRepository } from "@velmora/testkit/model-server/github";
import { quietSideRequests } from "@velmora/testkit/model-server/script";
import { expect, onTestFinished, test, vi } from "vitest";
import { buildRunner } from "../../../../runner/scripts/build.ts";
import { trialFiles } from "../../extensions/trial-files.ts";
import { trialServer } from "../../providers/trial-server.ts";
import { trialFolder } from "../../trial-folder.ts";
import { trialDevice } from "../../workspaces/devices/trial-device.ts";
import type { BackendPlatform } from "../backend-platform.ts";
import { trialBackend } from "./trial-backend.ts";

type Files = Readonly<Record<string, string>>;

/**
 * The front matter that gives a skill, a command or an agent its description, followed by its
 * text.
 */
const described = (description: string, body = "") =>
  `---\ndescription: ${description}\n---\n${body}`;

/** A backend on a machine with these files in its home folder, and the repository octo/tools. */
async function start(
  surface: BackendPlatform["surface"],
  home: Files,
  repository: ScriptedRepository["files"] = {},
) {
  // The last rule has no condition, so it stands behind the others. "Clean up" makes the model
  // call the tidy skill, and other messages get "Done."
  const server = await trialServer({
    rules: [
      ...quietSideRequests,
      { match: { last: "Clean up" }, reply: [{ call: "Skill", args: { skill: "tidy" } }] },
      { reply: [{ text: "Done." }] },
    ],
    repositories: [{ name: "octo/tools", files: repository }],
  });
  // A temporary folder can lie behind a symbolic link, as on macOS. Resolving it first gives all
  // paths built on it one spelling.
  const machine = realpathSync(trialFolder());
  // Set before process.env is copied for the backend below, or the backend would get the real home
  // folder.
  vi.stubEnv("HOME", machine);
  onTestFinished(() => void vi.unstubAllEnvs());
  trialFiles(machine, home);
  const runnerDir = join(machine, "builds");
  await buildRunner(runnerDir);
  const backend = await trialBackend({
    surface,
    configDir: join(machine, ".velmora"),
    runnerDir,
    env: { ...process.env },
    fetch: server.fetch,
  });
  // The first person of the backend. The tests have her do what an admin does.
  const ada = await backend.person("ada");
  return { ...backend, server, machine, ada };
}

test("people use what their folders, the configuration and their home define, and nothing of an untrusted folder", async () => {
  // There are two skills called tidy, one in the folder and one in the configuration. Their texts
  // differ, so what the model reads tells which was used.
  const { ada, machine, server, services } = await start("desktop", {
    "shop/.velmora/skills/tidy/SKILL.md": described("From the folder", "Tidy the shop."),
    "shop/.claude/commands/git/ship.md": "Ship $1",
    "shop/.claude/settings.json": JSON.stringify({
      hooks: {
        UserPromptSubmit: [{ hooks: [{ type: "command", command: "echo Mind the till" }] }],
      },
    }),
    ".velmora/skills/tidy/SKILL.md": described("From the configuration", "Tidy up."),
    ".velmora/commands/review.md": "# Review the changes",
    ".agents/skills/mine/SKILL.md": `---\ndescription: Mine\nuser-invocable: false\n---`,
  });
  const { settings, providers, chat, workspaces } = services;
  const type = "openai-compatible";
  const provider = { id: "local", type, name: "Ours", baseUrl: server.url(type) };
  await settings.set("global", ["providers"], [provider]);
  // The session below names the model local/scripted, so the provider just written to the settings
  // has to be taken up first.
  await providers.syncWithSettings();
  const { id: workspaceId } = await ada.call("workspaces.addLocal", {
    path: join(machine, "shop"),
  });
  /** What the model read in the end, after somebody said this. */
  const read = async (text: string) => {
    const session = { mode: "code", workspaceId, model: "local/scripted" } as const;
    const { id: sessionId } = await ada.call("sessions.create", session);
    await ada.call("chat.send", { sessionId, parts: [{ type: "text", text }] });
    // The turn goes on after chat.send returns. Waiting until none is active makes the last chat
    // request the one that holds the result of a skill call.
    while (chat.activity().turns > 0) await sleep(5);
    return JSON.stringify(server.asked.findLast(({ kind }) => kind === "chat")?.body);
  };
  const listed = async () => {
    const skills = await ada.call("skills.list", { workspaceId });
    const offered = await ada.call("slash.list", { workspaceId });
    return [
      skills.map(({ name, description }) => `${name}: ${description}`),
      offered.map(({ name }) => name),
    ];
  };

  // The folder's tidy hides the one from the configuration. The skill called mine is listed but
  // not offered as a slash command, because it says user-invocable: false.
  expect(await listed()).toEqual([
    ["tidy: From the folder", "mine: Mine"],
    ["tidy", "ship", "review"],
  ]);
  expect(await read("Clean up")).toContain("Tidy the shop.");
  // The word after the command fills $1, so "Ship $1" becomes "Ship it". The output of the
  // folder's hook reaches the model as well.
  const told = await read("/ship it");
  expect(told).toContain("Ship it");
  expect(told).toContain("Mind the till");

  // Opens workspaces as before but marks them as untrusted. apply keeps the service as this for
  // the method that was taken off it.
  const { open } = workspaces;
  workspaces.open = async (...of) => ({ ...(await open.apply(workspaces, of)), trusted: false });
  // The configuration's tidy comes out from behind the folder's, and ship is gone. What the home
  // folder defines stays.
  expect(await listed()).toEqual([
    ["tidy: From the configuration", "mine: Mine"],
    ["tidy", "review"],
  ]);
  expect(await read("Clean up")).toContain("Tidy up.");
  // The model may still read the message as it was typed, "/ship it" with a small s, which the
  // pattern doesn't match.
  expect(await read("/ship it")).not.toMatch(/Ship it|Mind the till/);
});

test("an admin installs skills from GitHub, and removes only those", async () => {
  // Besides a proper skill, the repository has a link that leads out of it, a skill whose name is
  // already taken by hand, and one without a description.
  const { ada, machine, server, person } = await start(
    "desktop",
    { ".agents/skills/own/SKILL.md": described("By hand") },
    {
      "skills/tidy/SKILL.md": described("Tidies up"),
      "skills/tidy/run.sh": "echo tidy",
      "skills/tidy/leak": { link: "/etc/passwd" },
      "other/own/SKILL.md": described("From GitHub"),
      "bad/SKILL.md": "# Nothing",
    },
  );
  const changed = ada.hear("extensions.changed");
  const install = (source: string, replace = false) =>
    ada.call("skills.install", { source, replace });
  const skills = join(machine, ".agents/skills");
  // Names the same folder as octo/tools@main/skills, which is used further down.
  const source = "https://github.com/octo/tools/tree/main/skills";
  expect(await install(source)).toEqual({ installed: ["tidy"] });
  // The link called leak is not installed with the other files.
  expect(readdirSync(join(skills, "tidy")).toSorted()).toEqual(["SKILL.md", "run.sh"]);
  // The files are kept once, under .agents. The entry under .claude is a relative link to them,
  // two folders up and down again.
  expect(readlinkSync(join(machine, ".claude/skills/tidy"))).toBe("../../.agents/skills/tidy");
  await vi.waitFor(() => expect(changed).toEqual([{}]), 5_000);
  // What was installed from there is replaced without asking.
  expect(await install("octo/tools@main/skills")).toEqual({ installed: ["tidy"] });

  // The own skill was put there by hand and has no source on record, so it takes replace to
  // overwrite it.
  await expect(install("octo/tools/other")).rejects.toMatchObject({
    message:
      "A skill named “own” is already installed from somewhere else. Install again with replace to overwrite it.",
    data: { code: "skill_exists", name: "own" },
  });
  // The source on record is the repository alone, without branch or folder.
  const installedFrom = async () =>
    (await ada.call("skills.list", {})).map(({ name, installed }) => [name, installed?.source]);
  expect(await installedFrom()).toEqual([
    ["own", undefined],
    ["tidy", "octo/tools"],
  ]);
  expect(await install("octo/tools/other", true)).toEqual({ installed: ["own"] });

  await ada.call("skills.uninstall", { name: "tidy" });
  // After the replacement, own counts as installed from GitHub like any other.
  expect(await installedFrom()).toEqual([["own", "octo/tools"]]);
  // Uninstalling takes the link under .claude away too. The one for own came with its replacement.
  expect(readdirSync(join(machine, ".claude/skills"))).toEqual(["own"]);

  // The first takes in the whole repository and so meets the bad skill. The second climbs out of
  // the repository and finds no skill there, and the last has no usable repository name.
  const refusals = {
    "octo/tools": "bad has no description in its SKILL.md.",
    "octo/tools/../..": "No SKILL.md found under ../...",
    "octo/gone": "octo/gone wasn't found (or is private).",
    "octo/..": "Use owner/repo, owner/repo@ref/path, or a github.com URL.",
  };
  for (const [source, refusal] of Object.entries(refusals)) {
    await expect(install(source)).rejects.toThrow(refusal);
  }
  // It was uninstalled above, so there is nothing left on record to remove.
  const uninstalled = ada.call("skills.uninstall", { name: "tidy" });
  await expect(uninstalled).rejects.toThrow("“tidy” wasn't installed by Velmora.");
  const ben = await person("ben");
  await expect(ben.call("skills.install", { source })).rejects.toThrow();
  server.assertClean();
});

test("an admin installs a plugin from a marketplace, which people use while it is on", async () => {
  const plugin = (name: string, source: unknown, more = {}) => ({ name, source, ...more });
  // The sources differ on purpose: a folder of the marketplace, a folder of a named repository, a
  // fixed commit, a path that climbs out, and a package.
  const marketplace = {
    name: "shelf",
    plugins: [
      plugin("kit", "./plugins/kit", { version: "1/2", description: "Tools" }),
      plugin("far", { source: "github", repo: "octo/tools", path: "plugins/kit" }),
      plugin("pinned", { source: "github", repo: "octo/tools", ref: "main", sha: "0".repeat(40) }),
      plugin("climber", "../../etc"),
      plugin("parcel", { source: "npm", package: "x" }),
    ],
  };
  const { ada, machine, server, window, signUp } = await start(
    "web",
    {},
    {
      ".claude-plugin/marketplace.json": JSON.stringify(marketplace),
      "plugins/kit/.claude-plugin/plugin.json": JSON.stringify({ commands: "./texts/go.md" }),
      "plugins/kit/skills/pdf/SKILL.md": described("Reads PDFs"),
      "plugins/kit/texts/go.md": "Go",
      "plugins/kit/agents/critic.md": described("Reads closely"),
    },
  );
  const ben = window(await signUp("ben"));
  const repo = "https://github.com/octo/tools.git";
  // Browsing marks parcel alone as unsupported. The sources of pinned and climber are refused
  // later, when they are installed. The version "1/2" is not passed on and shows as empty.
  expect(await ada.call("plugins.browse", { repo })).toEqual({
    name: "shelf",
    plugins: [
      { name: "kit", description: "Tools", version: "" },
      { name: "far", description: "", version: "" },
      { name: "pinned", description: "", version: "" },
      { name: "climber", description: "", version: "" },
      {
        name: "parcel",
        description: "",
        version: "",
        unsupported: "Plugins from “npm” sources can't be installed yet.",
      },
    ],
  });
  const install = (plugin: string) => ada.call("plugins.install", { repo, plugin });
  expect(await install("kit")).toEqual({ id: "kit@shelf" });
  // Installing again gives the same id, and the list below still has one entry.
  expect(await install("kit")).toEqual({ id: "kit@shelf" });
  // Installing from a marketplace also records it in the settings under its own name, with the
  // address shortened to octo/tools.
  expect(await ada.call("settings.get", {})).toMatchObject({
    effective: {
      extraKnownMarketplaces: { shelf: { source: { source: "github", repo: "octo/tools" } } },
    },
  });
  // Names carry the plugin's name in front, so two plugins can both have a pdf. The go command
  // comes from the texts folder because plugin.json points there. The version is seven hexadecimal
  // digits instead of "1/2".
  expect(await ben.call("plugins.list", {})).toMatchObject([
    {
      id: "kit@shelf",
      version: expect.stringMatching(/^[0-9a-f]{7}$/),
      source: "velmora",
      enabled: true,
      skills: ["kit:pdf"],
      commands: ["kit:go"],
      agents: ["kit:critic"],
    },
  ]);
  const offered = async () => (await ben.call("slash.list", {})).map(({ name }) => name);
  expect(await offered()).toEqual(["kit:pdf", "kit:go"]);
  const changed = ben.hear("extensions.changed");
  await ada.call("plugins.setEnabled", { id: "kit@shelf", enabled: false });
  // Looks for one matching event among those heard, since the number of them is not fixed here.
  await vi.waitFor(() => expect(changed).toContainEqual({}));
  expect(await offered()).toEqual([]);

  await expect(install("gone")).rejects.toThrow("shelf has no plugin named “gone”.");
  // The commit that it names is gone, and no other one will do.
  await expect(install("pinned")).rejects.toThrow("octo/tools wasn't found");
  await expect(install("climber")).rejects.toThrow(
    "climber's source points outside its marketplace.",
  );
  await expect(install("parcel")).rejects.toThrow("Plugins from “npm” sources can't");
  // The same files as kit, but named after the entry that was installed. As kit is still turned
  // off, its names are not among those offered.
  await install("far");
  expect(await offered()).toEqual(["far:pdf", "far:go"]);
  for (const id of ["kit@shelf", "far@shelf"]) await ada.call("plugins.uninstall", { id });
  expect(await ben.call("plugins.list", {})).toEqual([]);
  // The plugin's own folder in the cache remains, with no version left in it.
  expect(readdirSync(join(machine, ".velmora/plugins/cache/shelf/kit"))).toEqual([]);
  server.assertClean();
});

test("on a server, people find what is in the home folder of the computer they sit at", async () => {
  const { services, signUp, window } = await trialBackend({ surface: "web" });
  const token = await signUp("ada");
  // The device is attached under the user's id, which is looked up from the token.
  const userId = services.accounts.authenticate(token)?.user.id ?? "";
  // Both windows belong to ada, but just this one says that it runs on the laptop. The phone names
  // no device.
  const ada = window(token, { client: { clientKind: "desktop", deviceId: "laptop" } });
  const phone = window(token);
  let names = ["pdf"];
  let scans = 0;
  const home = "/home/ada";
  // Claude Code's list of installed plugins. This one lies at /kit, outside the home folder, and
  // the scan answers for that place too.
  const installed = JSON.stringify({ version: 2, plugins: { "kit@m": [{ installPath: "/kit" }] } });
  const device = trialDevice((socket) => services.deviceLinks.attach(userId, "laptop", socket), {
    answers: {
      "home.scan": () => {
        // The first scan fails on purpose. The count shows afterwards which calls led to a new
        // one.
        scans += 1;
        if (scans === 1) throw new Error("Busy.");
        // The text of xlsx is there from the start, but its folder isn't listed until names
        // includes it.
        return {
          home,
          sep: "/",
          dirs: { [`${home}/.velmora/skills`]: names, "/kit/commands": ["go.md"] },
          files: {
            [`${home}/.velmora/skills/pdf/SKILL.md`]: described("Reads PDFs"),
            [`${home}/.velmora/skills/xlsx/SKILL.md`]: described("Reads tables"),
            [`${home}/.claude/plugins/installed_plugins.json`]: installed,
            "/kit/commands/go.md": "Go",
          },
          real: {},
          settings: null,
        };
      },
    },
  });
  const found = async () => (await ada.call("skills.list", {})).map(({ name }) => name);
  // A failed scan gives an empty list instead of an error, and it isn't kept: the next call scans
  // again and finds pdf.
  expect(await found()).toEqual([]);
  expect(await ada.call("skills.list", {})).toMatchObject([
    { name: "pdf", scope: "global", installed: null, device: "your computer" },
  ]);
  expect(await ada.call("plugins.list", {})).toMatchObject([
    {
      id: "kit@m",
      source: "claude-code",
      enabled: true,
      commands: ["kit:go"],
      device: "your computer",
    },
  ]);
  expect(await phone.call("skills.list", {})).toEqual([]);
  // One scan failed and one worked. The second serves both the skills and the plugins, and the
  // phone's call caused none.
  expect(scans).toBe(2);

  // The phone hears of changes on the laptop, though it doesn't list what is there.
  const changed = phone.hear("extensions.changed");
  names = ["pdf", "xlsx"];
  device.send({ t: "event", event: "home.changed" });
  await vi.waitFor(() => expect(changed).toEqual([{}]));
  expect(await found()).toEqual(names);
  // Once the device no longer lends its home folder, its skills go and a second event follows.
  device.lend({ home: false });
  await vi.waitFor(() => expect(changed).toEqual([{}, {}]));
  expect(await found()).toEqual([]);
});
