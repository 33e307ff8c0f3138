/*
 * Runs sessionFolders on trial services in which opening a workspace gives one scripted folder,
 * and reading a home file gives a text that names its path. The tests check what a session may do
 * with its folder, when a move is refused, how the folder's place is worded for models, and in
 * which order instructions are gathered.
 */
import { join } from "node:path";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { expect, test } from "vitest";
import { hostHome } from "../../extensions/host-home.ts";
import { NO_FILES } from "../../prompts/instruction-files.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import { scriptedFolder } from "./scripted-folder.ts";
import { sessionFolders } from "./session-folders.ts";
import { trialSessions } from "./trial-sessions.ts";

async function start(surface: "desktop" | "web", facts: Partial<Workspace> = {}) {
  const trial = await trialSessions({ surface });
  const { services } = trial;
  const { folder } = await scriptedFolder(facts);
  // The id must equal the folder's, because forAttachments finds the scratch flag by matching ids
  // in the list.
  const summary: WorkspaceSummary = {
    id: folder.id,
    kind: folder.kind,
    name: "project",
    root: folder.root,
    host: folder.host,
    deviceId: folder.deviceId,
    available: true,
    scratch: true,
    lastUsedAt: 0,
  };
  const folders = sessionFolders({
    ...services,
    workspaces: {
      ...services.workspaces,
      // Ignores which workspace is asked for, so a null result can only come from the checks made
      // before opening.
      open: async () => folder,
      openFrom: async () => folder,
      list: async () => [summary],
    },
    homes: {
      ...services.homes,
      // Since each text names its path, the expected instructions reveal which files were read
      // through the home.
      homeFor: async () =>
        hostHome("/home/ada", {
          reader: { ...NO_FILES, read: async (path) => `${path} of the home` },
          sameMachine: true,
        }),
    },
  });
  return { ...trial, folder, folders };
}

test("a temporary chat’s folder is for its commands alone", async () => {
  const { folders, folder, session } = await start("desktop");
  const workspaceId = folder.id;
  const code = await session({ mode: "code", workspaceId });
  const temporary = await session({ temporary: "private", workspaceId });
  expect(await folders.forAttachments(code)).toEqual({ workspace: folder, scratch: true });
  // Same folder as the code session, but a temporary chat fails worksInFolder. Opening asks merely
  // for an account and a workspace id, so it still succeeds.
  expect(await folders.forAttachments(temporary)).toBeNull();
  expect(await folders.open(temporary)).toBe(folder);
  expect(await folders.open(await session())).toBeNull();
});

test("a session moves on from the folder that it has", async () => {
  const { folders, folder, session, heard } = await start("desktop");
  const refusal = "This session has no folder to move from.";
  const chat = await session();
  await expect(folders.moveTarget(chat, folder.id)).rejects.toThrow(refusal);
  await expect(folders.openFrom(chat, "../app")).rejects.toThrow(refusal);
  // The refusal comes before anything is opened or sent, so the window has heard nothing.
  expect(heard()).toEqual([]);
  expect(await folders.openFrom(await session({ workspaceId: folder.id }), "../app")).toBe(folder);
  expect(heard()).toEqual(["workspaces.changed"]);
});

// Without further facts, the surface decides the wording. A device changes it on the web, but an
// SSH host is named even when it is reached through the laptop.
test.each<[surface: "desktop" | "web", facts: Partial<Workspace>, kind: string]>([
  ["desktop", {}, "a folder on the person's computer"],
  ["web", {}, "a folder on the Velmora server"],
  [
    "web",
    { deviceId: "laptop" },
    "a folder on the person's computer, reached through their desktop app",
  ],
  ["web", { kind: "ssh", host: "devbox", deviceId: "laptop" }, "SSH host devbox"],
  ["desktop", { kind: "codespace", host: "octo" }, "GitHub codespace octo"],
])("on a %s backend, models are told where a folder %o lies", async (surface, facts, kind) => {
  const { folders, folder, session } = await start(surface, facts);
  const context = await folders.context(await session({ mode: "code", workspaceId: folder.id }));
  expect(context?.workspace).toMatchObject({ kind, scratch: true, root: folder.root });
});

test("instructions for every folder come from the configuration, and from the person’s home", async () => {
  const { folders, folder, session, services } = await start("desktop");
  const { configDir } = services.platform;
  // Written through the configuration's own files, so it keeps its real text; VELMORA.md in the
  // same directory is expected from the home's reader instead.
  await services.configFiles.write(join(configDir, "AGENTS.md"), "Be brief.");
  const context = await folders.context(await session({ mode: "code", workspaceId: folder.id }));
  // The order counts here: configuration first, then the home's files.
  expect(context?.instructions.map(({ content }) => content)).toEqual([
    "Be brief.",
    `${join(configDir, "VELMORA.md")} of the home`,
    "/home/ada/.claude/CLAUDE.md of the home",
    "/home/ada/.velmora/VELMORA.md of the home",
  ]);
});
