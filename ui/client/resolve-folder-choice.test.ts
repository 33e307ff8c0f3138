/*
 * Tests which folder a new session gets from a list of folders, a wished id and a host for empty
 * ones. Each row's result is reduced to one name, so a single comparison covers both kinds of
 * choice.
 */
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { expect, test } from "vitest";
import { resolveFolderChoice } from "./resolve-folder-choice.ts";

const folder = (id: string, lastUsedAt: number, more: Partial<WorkspaceSummary> = {}) =>
  ({ id, lastUsedAt, available: true, scratch: false, ...more }) as WorkspaceSummary;

/**
 * The times rise from `garden` to `away`, so no row wins by list order alone. In the first row
 * `away` is unavailable and `scratch` needs a host, which leaves `shop`, used at 2.
 */
const garden = folder("garden", 1);
const shop = folder("shop", 2);
const scratch = folder("scratch", 3, { scratch: true });
const away = folder("away", 4, { available: false });
const all = [garden, shop, scratch, away];

test.each([
  ["the newest that can be used", all, undefined, undefined, "shop"],
  ["the one that was asked for", all, "garden", null, "garden"],
  ["none in place of one that is away", [away], "away", undefined, undefined],
  ["an empty folder where the newest is one", all, undefined, null, "empty here"],
  ["an earlier empty folder by its name", all, "scratch", null, "scratch"],
  ["an empty folder on a host", all, "none", "pi", "empty on pi"],
  ["a folder when no empty one can be made", all, "none", undefined, "shop"],
])("chooses %s", (_case, folders, wanted, host, expected) => {
  const choice = resolveFolderChoice(folders, wanted, host);
  const name =
    choice?.kind === "none"
      ? `empty ${choice.host ? `on ${choice.host}` : "here"}`
      : choice?.workspace.id;
  expect(name).toBe(expected);
});
