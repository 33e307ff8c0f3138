/*
 * Checks that a file which the folder's instructions import is left out when a deny rule covers
 * it, whether it is named directly or reached through a link.
 */
import { symlink } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { trialWorkspace } from "../../workspaces/trial-workspace.ts";
import { folderContext } from "./folder-context.ts";
import { trialSessions } from "./trial-sessions.ts";

test("instructions bring along no file that a rule denies", async () => {
  const { services, session } = await trialSessions();
  const folder = await trialWorkspace({
    "AGENTS.md": "Be brief. @app/.env @link.md @more.md",
    "app/.env": "KEY=1",
    "more.md": "Be kind.",
  });
  await symlink("app/.env", join(folder.root, "link.md"));
  await services.settings.set("global", ["permissions", "deny"], ["Read(.env)"]);
  const workspaces = { ...services.workspaces, open: async () => folder, list: async () => [] };
  const context = await folderContext(
    { ...services, workspaces },
    await session({ mode: "code", workspaceId: folder.id }),
  );
  const texts = context?.instructions.map(({ content }) => content);
  // `app/.env` falls to the rule by its own path and `link.md` by the path it leads to, which
  // leaves the text of `AGENTS.md` and `more.md`.
  expect(texts).toEqual([expect.stringContaining("Be brief."), "Be kind."]);
});
