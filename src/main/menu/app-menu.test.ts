/*
 * Tests whose keys the menu shows as windows tell theirs and close, and where settings, quitting
 * and the lock stand on each system. The first test gathers each menu handed to the `changed`
 * callback, so the length of `built` is the number of rebuilds.
 */
import { shortcutBindings } from "@velmora/protocol/shortcuts";
import { expect, test } from "vitest";
import type { Menu } from "../../bridge/menu-items.ts";
import { trialWindow } from "../trial-window.ts";
import { AppMenu } from "./app-menu.ts";
import { appMenus } from "./app-menus.ts";

/**
 * Looks through the items of all menus and skips the null lines. The result is undefined when
 * there are no menus or no item has the label.
 */
const keysOf = (menus: readonly Menu[] | undefined, label: string) =>
  menus?.flatMap(({ items }) => items).find((item) => item?.label === label)?.keys;

test("the menu shows the keys of the window that told its own last", () => {
  const built: (readonly Menu[])[] = [];
  const facts = { isMac: false, isLocal: true, isPackaged: true };
  const menu = new AppMenu(
    () => facts,
    (menus) => built.push(menus),
  );
  const [first, second] = [trialWindow(), trialWindow()];
  // No changes means the default bindings, which the menu starts with, so nothing is built.
  menu.setShortcuts(first, {});
  expect(built).toHaveLength(0);
  menu.setShortcuts(first, { "new-chat": "Mod+J" });
  // Null takes the shortcut away, and the item then shows empty keys.
  menu.setShortcuts(second, { "new-chat": null });
  expect(built.map((menus) => keysOf(menus, "New Chat"))).toEqual(["Ctrl+J", ""]);
  // The window that told last is gone, so the third build goes back to the first window's keys.
  second.closed();
  expect(keysOf(built.at(-1), "New Chat")).toBe("Ctrl+J");
  // With no window left the keys stay as they are, so the count remains three.
  first.closed();
  expect(built).toHaveLength(3);
});

test("settings and quitting stand where each system has them, and the lock only where there is one", () => {
  const menu = new AppMenu(
    () => ({ isMac: false, isLocal: false, isPackaged: true }),
    () => {},
  );
  const labels = (menus: readonly Menu[], title: string) =>
    menus.find(({ label }) => label === title)?.items.map((item) => item?.label ?? "—");
  const file = ["New Chat", "New Temporary Chat", "—", "Join a Co-op Session…"];
  expect(labels(menu.menus, "File")).toEqual([...file, "Settings…", "—", "Quit"]);
  const onMac = { isMac: true, isLocal: true, isPackaged: true };
  const mac = appMenus({ ...onMac, bindings: shortcutBindings() });
  expect(labels(mac, "File")).toEqual([...file, "—", "Lock Velmora"]);
  expect(labels(mac, "Velmora")).toEqual(["Settings…", "—", "Quit Velmora"]);
});
