/*
 * Checks which rules and which mode a session is judged by. `start` gives the system, the person,
 * the project and the Claude settings rules that can be told apart, and returns a function that
 * creates a session and computes its context. The tests then vary the session's mode, folder and
 * account and compare what is left of those rules.
 */
import { homedir } from "node:os";
import { expect, test } from "vitest";
import type { NewSession } from "../../sessions/session-repo.ts";
import { permissionContext } from "./permission-context.ts";
import { scriptedFolder } from "./scripted-folder.ts";
import { trialSessions } from "./trial-sessions.ts";

async function start() {
  const { services, userId, session } = await trialSessions();
  const { settings, prefs } = services;
  await settings.set("global", ["permissions"], {
    allow: ["Bash(system)", "mcp__mail"],
    ask: ["Bash(system ask)"],
    deny: ["mcp__bank"],
    additionalDirectories: ["D:\\shared"],
    defaultMode: "acceptEdits",
  });
  prefs.set(userId, ["permissions", "allow"], ["Bash(own)", "mcp__notes"]);
  const { folder } = await scriptedFolder({ root: "C:\\app", home: "C:\\Ada", pathSep: "\\" });
  // Each source marks its rules with its own name, so the merged lists show both origin and order:
  // `claude` yields `claude`, `claude ask` and `claude deny`.
  const rules = (from: string) => ({ allow: [from], ask: [`${from} ask`], deny: [`${from} deny`] });
  const withFolder = {
    ...services,
    workspaces: { ...services.workspaces, open: async () => folder },
    projectSettings: { ...services.projectSettings, rules: async () => rules("project") },
    homes: {
      ...services.homes,
      ownerClaudeSettings: async () => ({ rules: rules("claude"), hooks: [] }),
    },
  };
  // Sessions have the folder `app` unless the given facts replace it, as `workspaceId: null` does
  // further down.
  return async (given: Partial<NewSession>) =>
    permissionContext(withFolder, await session({ workspaceId: "app", ...given }));
}

test("a session is judged by the rules of everybody whom its folder concerns", async () => {
  const contextOf = await start();
  // Functions are equal only when they are the same one, so `isReadOnly` is taken out of the
  // comparison and called on its own below.
  const { isReadOnly, ...context } = await contextOf({ mode: "code" });
  expect(context).toEqual({
    mode: "acceptEdits",
    rules: {
      allow: ["claude", "Bash(system)", "mcp__mail", "project", "Bash(own)", "mcp__notes"],
      ask: ["claude ask", "Bash(system ask)", "project ask"],
      deny: ["claude deny", "mcp__bank", "project deny"],
    },
    cwd: "C:\\app",
    projectRoot: "C:\\app",
    home: "C:\\Ada",
    roots: ["C:\\app", "D:\\shared"],
    flavor: "win32",
  });
  expect(isReadOnly("Read")).toBe(false);
});

test("plans belong to Code", async () => {
  const contextOf = await start();
  const modeOf = async (mode: "code" | "chat" | "work", permissionMode: "plan" | "planAuto") =>
    (await contextOf({ mode, permissionMode })).mode;
  expect(await modeOf("code", "planAuto")).toBe("planAuto");
  // Leaving the plan keeps the degree of freedom: `planAuto` turns into `auto`, while `plan` turns
  // into `default`.
  expect(await modeOf("chat", "planAuto")).toBe("auto");
  expect(await modeOf("work", "plan")).toBe("default");
});

test("without a folder that counts, only the rules for connectors do", async () => {
  const contextOf = await start();
  // Of the rules set up in `start`, just those for `mcp__` tools remain; `Bash(system)` and
  // `Bash(own)` drop out, and so does the default mode `acceptEdits`.
  const rules = { allow: ["mcp__mail", "mcp__notes"], ask: [], deny: ["mcp__bank"] };
  const facts = { mode: "default", cwd: homedir(), projectRoot: null, roots: [] };
  const temporary = await contextOf({ mode: "chat", temporary: "private" });
  expect(temporary).toMatchObject({ ...facts, rules });
  expect(await contextOf({ mode: "code", workspaceId: null })).toMatchObject({ ...facts, rules });
  const nobodys = await contextOf({ mode: "code", userId: null });
  // Without an account there are no personal preferences to read, so `mcp__notes` is missing too.
  expect(nobodys).toMatchObject({ ...facts, rules: { ...rules, allow: ["mcp__mail"] } });
});
