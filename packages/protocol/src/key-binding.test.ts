/*
 * Checks how shortcuts are read, recognised and shown. Key presses are built by hand and turned
 * into bindings, while binding texts go through the grammar and on to the menu and label
 * functions. Presses and labels are tried both for macOS and for other platforms, because the same
 * modifier means something different there.
 */
import { describe, expect, test } from "vitest";
import {
  bindingKeycaps,
  formatBinding,
  parseBinding,
  ShortcutBinding,
  toAccelerator,
} from "./key-binding.ts";
import { bindingOfEvent, type KeyPress, matchesBinding } from "./key-press.ts";

/**
 * `held` is searched for each modifier's name, so "ctrl meta" holds down two keys and the default
 * holds none.
 */
function press(key: string, code: string, held = ""): KeyPress {
  return {
    key,
    code,
    metaKey: held.includes("meta"),
    ctrlKey: held.includes("ctrl"),
    altKey: held.includes("alt"),
    shiftKey: held.includes("shift"),
  };
}

describe("the grammar of bindings", () => {
  test.each(["Mod+Shift+N", "F1", "F24", "Mod+,", "Mod+]", "Mod+\\", "Mod+-", "Ctrl+Alt+Delete"])(
    "%s is one",
    (text) => {
      expect(ShortcutBinding.safeParse(text).success).toBe(true);
    },
  );

  // Modifiers have one order and may not repeat, letters are upper case, and function keys run
  // from F1 to F24 without a leading zero. The row with a line break holds because `$` without the
  // multiline flag matches only at the very end of the text.
  test.each([
    "Shift+Mod+N",
    "Mod+Mod+N",
    "Mod+n",
    "F25",
    "F0",
    "F01",
    "Mod+",
    "Mod++",
    "Escape",
    "Mod+N\n",
    "",
  ])("%j is none", (text) => {
    expect(ShortcutBinding.safeParse(text).error?.issues).toMatchObject([
      { message: "Not a shortcut" },
    ]);
    expect(parseBinding(text)).toBeNull();
  });
});

// The typed character wins when it is a plain letter or digit: "q" on the key with code `KeyA`
// gives Q. With Option, "å" is no such letter, so the code gives A. Meta counts only on macOS,
// which is why the Windows key adds nothing and leaves "K".
test.each([
  ["Option with a letter", press("å", "KeyA", "alt"), true, "Alt+A"],
  ["Shift with a digit", press("!", "Digit1", "shift"), false, "Shift+1"],
  ["Shift with punctuation", press("<", "Comma", "shift"), false, "Shift+,"],
  ["Control and Command", press(" ", "Space", "ctrl meta"), true, "Mod+Ctrl+Space"],
  ["Control elsewhere", press("k", "KeyK", "ctrl"), false, "Mod+K"],
  ["the Windows key", press("k", "KeyK", "meta"), false, "K"],
  ["a moved letter", press("q", "KeyA", "ctrl"), false, "Mod+Q"],
  ["a named key", press("Enter", "NumpadEnter", "ctrl"), false, "Mod+Enter"],
  ["Escape", press("Escape", "Escape"), false, null],
  ["Shift alone", press("Shift", "ShiftLeft", "shift"), false, null],
])("a press: %s", (_, event, isMac, binding) => {
  expect(bindingOfEvent(event, isMac)).toBe(binding);
  // For Escape and a lone Shift both sides are null, and that must still be no match; otherwise an
  // unset shortcut would fire on such keys.
  expect(matchesBinding(binding, event, isMac)).toBe(binding !== null);
});

// The press reads as "Mod+Shift+K", and bindings are compared as whole strings.
test("a press with one more modifier doesn't match", () => {
  expect(matchesBinding("Mod+K", press("K", "KeyK", "ctrl shift"), false)).toBe(false);
});

test.each([
  ["Mod+Shift+ArrowUp", "CmdOrCtrl+Shift+Up"],
  ["Mod+Enter", "CmdOrCtrl+Return"],
  ["F1", "F1"],
  ["Mod+n", undefined],
  [null, undefined],
])("the menu takes %s as %s", (binding, accelerator) => {
  expect(toAccelerator(binding)).toBe(accelerator);
});

// The columns are the binding, its label and keycaps on macOS, then its label and keycaps
// elsewhere. Text that doesn't parse comes back unchanged.
test.each([
  ["Mod+Shift+N", "⇧⌘N", ["⌘", "Shift", "N"], "Ctrl+Shift+N", ["Ctrl", "Shift", "N"]],
  ["Mod+Shift+ArrowUp", "⇧⌘↑", ["⌘", "Shift", "↑"], "Ctrl+Shift+↑", ["Ctrl", "Shift", "↑"]],
  ["Alt+Delete", "⌥⌦", ["⌥", "⌦"], "Alt+Delete", ["Alt", "Delete"]],
  ["Mod+Ctrl+Space", "⌃⌘Space", ["⌘", "⌃", "Space"], "Ctrl+Space", ["Ctrl", "⌃", "Space"]],
  ["nonsense", "nonsense", ["nonsense"], "nonsense", ["nonsense"]],
])("%s as people see it", (binding, mac, macCaps, other, otherCaps) => {
  expect(formatBinding(binding, true)).toBe(mac);
  expect(bindingKeycaps(binding, true)).toEqual(macCaps);
  expect(formatBinding(binding, false)).toBe(other);
  expect(bindingKeycaps(binding, false)).toEqual(otherCaps);
});
