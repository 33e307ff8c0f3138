/*
 * Checks how personal changes merge with the default bindings, and which sentence, if any,
 * explains why a binding is refused.
 */
import { expect, test } from "vitest";
import { parseBinding } from "./key-binding.ts";
import { SHORTCUTS, ShortcutPrefs, shortcutBindings, shortcutProblem } from "./shortcuts.ts";

test("a person's changes go over the defaults", () => {
  const defaults = shortcutBindings();
  // Compares order as well, so `SHORTCUTS` has to list its ids in the order of the `ShortcutPrefs`
  // fields.
  expect(Object.keys(defaults)).toEqual(Object.keys(ShortcutPrefs.shape));
  const changes = ShortcutPrefs.parse({ search: "Mod+J", lock: null, gone: "Mod+G" });
  expect(changes).toEqual({ search: "Mod+J", lock: null });
  expect(shortcutBindings(changes)).toEqual({ ...defaults, search: "Mod+J", lock: null });
});

test("every default could be chosen by a person too", () => {
  for (const { id, binding } of SHORTCUTS) {
    expect(parseBinding(binding)).not.toBeNull();
    for (const isMac of [true, false]) {
      // A shortcut is never compared with itself, so its own default doesn't count as taken.
      expect(shortcutProblem(id, binding, shortcutBindings(), isMac)).toBeNull();
    }
  }
});

test.each([
  ["Escape", false, "That key can’t be used in a shortcut."],
  ["J", true, "Add ⌘ or ⌃, so the shortcut doesn’t type text."],
  ["Alt+J", false, "Add Ctrl, so the shortcut doesn’t type text."],
  ["F5", false, null],
  ["F11", false, "F11 is Full screen."],
  ["F11", true, null],
  ["Mod+H", true, "⌘H is Hide Velmora."],
  ["Mod+H", false, null],
  ["Mod+Z", false, "Ctrl+Z is Undo."],
  ["Mod+K", false, "Ctrl+K already does “Search”."],
  ["Mod+Shift+L", false, null],
])("uploading with %s (macOS: %s): %s", (binding, isMac, problem) => {
  // With `lock` turned off, its default Mod+Shift+L is free for `upload`, while Mod+K still
  // belongs to Search.
  const current = shortcutBindings({ lock: null });
  expect(shortcutProblem("upload", binding, current, isMac)).toBe(problem);
});
