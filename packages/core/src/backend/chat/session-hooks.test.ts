/*
 * Checks which Stop commands a session collects, depending on where its folder lies. The setup
 * writes settings and plugins into a trial home, gives each source a command of its own, and
 * returns a function that creates a session and lists the commands found for it. The table holds
 * the expected lists for each surface and folder.
 */
import { join } from "node:path";
import type { HooksConfig } from "@velmora/protocol/settings";
import { expect, onTestFinished, test, vi } from "vitest";
import { hostHome } from "../../extensions/host-home.ts";
import { trialFiles } from "../../extensions/trial-files.ts";
import { NO_FILES } from "../../prompts/instruction-files.ts";
import { trialFolder } from "../../trial-folder.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import { scriptedFolder } from "./scripted-folder.ts";
import { sessionHooks } from "./session-hooks.ts";
import { trialSessions } from "./trial-sessions.ts";

/**
 * The command is merely a label to compare: sessionHooks collects configurations and runs none of
 * them.
 */
const hook = (command: string): HooksConfig => ({
  Stop: [{ hooks: [{ type: "command", command }] }],
});

/** Everybody hangs a command on a turn's end: the person, two plugins, the admin and the folder. */
async function start(surface: "desktop" | "web", facts: Partial<Workspace>) {
  const home = trialFolder();
  // HOME belongs to the whole process, so it is put back when the test ends.
  vi.stubEnv("HOME", home);
  onTestFinished(() => void vi.unstubAllEnvs());
  const configDir = join(home, ".velmora");
  const plugin = (id: string, installPath: string) => ({
    [id]: { installPath, version: "1", sha: "", installedAt: "" },
  });
  const theirs = plugin("theirs@m", join(home, "theirs"));
  const both = plugin("ours@m", join(home, "ours"));
  // ours@m is listed as installed in both places, so the results also show that such a plugin
  // counts once, and as ours rather than the home's.
  const installed = Object.entries({ ...theirs, ...both }).map(([id, place]) => [id, [place]]);
  trialFiles(home, {
    ".claude/settings.json": JSON.stringify({ hooks: hook("person") }),
    ".claude/plugins/installed_plugins.json": JSON.stringify({
      version: 2,
      plugins: Object.fromEntries(installed),
    }),
    "theirs/hooks/hooks.json": JSON.stringify({ hooks: hook("their plugin") }),
    "ours/hooks/hooks.json": JSON.stringify({ hooks: hook("our plugin") }),
    ".velmora/plugins/installed.json": JSON.stringify({ version: 1, plugins: both }),
  });
  const { services, session } = await trialSessions({ surface, configDir });
  await services.settings.set("global", ["hooks"], hook("admin"));
  const { folder } = await scriptedFolder(facts);
  // Opening and the folder's own hooks are replaced, so the facts of the scripted folder alone
  // decide where it lies.
  const around = {
    ...services,
    workspaces: { ...services.workspaces, open: async () => folder },
    projectSettings: { ...services.projectSettings, hooks: async () => [hook("folder")] },
  };
  // As a linked computer's, with the same files.
  services.deviceHomes.get = async (_userId, _deviceId, sameMachine) =>
    hostHome(home, { reader: NO_FILES, sameMachine });
  // The given values come last, so a test can take the folder away with a null workspaceId.
  return async (given: Parameters<typeof session>[0]) => {
    const set = await sessionHooks(around, await session({ workspaceId: "project", ...given }));
    return set?.configs.map((config) => config.Stop?.[0]?.hooks[0]?.command);
  };
}

// Order matters too. An SSH folder gets just its own command, and a linked laptop's folder gets
// the person's from there but neither the admin's nor our plugin's, which belong to the server.
test.each<[surface: "desktop" | "web", facts: Partial<Workspace>, runs: string[]]>([
  ["desktop", {}, ["person", "our plugin", "their plugin", "admin", "folder"]],
  ["desktop", { kind: "ssh", host: "build" }, ["folder"]],
  ["web", {}, ["our plugin", "admin", "folder"]],
  ["web", { deviceId: "laptop" }, ["person", "their plugin", "folder"]],
  ["web", { kind: "ssh", host: "build", deviceId: "laptop" }, ["folder"]],
])("on a %s backend, commands run in a folder %o only where they belong", async (...given) => {
  const [surface, facts, runs] = given;
  const commandsOf = await start(surface, facts);
  expect(await commandsOf({ mode: "code" })).toEqual(runs);
  // sessionHooks gives null for a session that doesn't work in a folder, which the optional
  // chaining turns into undefined.
  expect(await commandsOf({ mode: "chat", temporary: "private" })).toBeUndefined();
  expect(await commandsOf({ mode: "code", workspaceId: null })).toBeUndefined();
});
