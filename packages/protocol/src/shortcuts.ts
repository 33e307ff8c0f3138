import { z } from "zod";
import { formatBinding, parseBinding, ShortcutBinding } from "./key-binding.ts";

const change = ShortcutBinding.nullable().optional();

/** A person's changes: absent keeps the default, null turns the shortcut off. */
export const ShortcutPrefs = z.object({
  "new-chat": change,
  "new-temporary-chat": change,
  search: change,
  settings: change,
  "toggle-sidebar": change,
  lock: change,
  "report-issue": change,
  upload: change,
  effort: change,
  dictate: change,
});
export type ShortcutPrefs = z.infer<typeof ShortcutPrefs>;
export type ShortcutId = keyof ShortcutPrefs;

export interface Shortcut {
  readonly id: ShortcutId;
  readonly label: string;
  /** The heading that it is listed under. */
  readonly group: "App" | "Message box";
  /** The default. */
  readonly binding: string;
}

export const SHORTCUTS: readonly Shortcut[] = [
  { id: "new-chat", label: "New chat, task or session", group: "App", binding: "Mod+N" },
  {
    id: "new-temporary-chat",
    label: "New temporary chat",
    group: "App",
    binding: "Mod+Shift+N",
  },
  { id: "search", label: "Search", group: "App", binding: "Mod+K" },
  { id: "settings", label: "Settings", group: "App", binding: "Mod+," },
  { id: "toggle-sidebar", label: "Show or hide the sidebar", group: "App", binding: "Mod+B" },
  { id: "lock", label: "Lock Velmora", group: "App", binding: "Mod+Shift+L" },
  // A single key, so that one press right after a failure catches it on the screenshot.
  {
    id: "report-issue",
    label: "Report an issue, with a screenshot",
    group: "App",
    binding: "F1",
  },
  { id: "upload", label: "Upload or add files", group: "Message box", binding: "Mod+U" },
  { id: "effort", label: "Change effort", group: "Message box", binding: "Mod+Shift+E" },
  { id: "dictate", label: "Dictate", group: "Message box", binding: "Mod+Shift+Space" },
];

/** Every shortcut's binding in force; null for those turned off. */
export type ShortcutBindings = Record<ShortcutId, string | null>;

export function shortcutBindings(changes?: ShortcutPrefs): ShortcutBindings {
  const binding = ({ id, binding }: Shortcut) => {
    const changed = changes?.[id];
    return changed === undefined ? binding : changed;
  };
  return Object.fromEntries(
    SHORTCUTS.map((shortcut) => [shortcut.id, binding(shortcut)]),
  ) as ShortcutBindings;
}

/** Bindings that the system, the desktop app or the browser already use, and for what. */
export const RESERVED_SHORTCUTS: Readonly<Record<string, string>> = {
  "Mod+Z": "Undo",
  "Mod+Shift+Z": "Redo",
  "Mod+Y": "Redo",
  "Mod+X": "Cut",
  "Mod+C": "Copy",
  "Mod+V": "Paste",
  "Mod+A": "Select all",
  "Mod+0": "Actual size",
  "Mod+=": "Zoom in",
  "Mod+-": "Zoom out",
  "Mod+M": "Minimize",
  "Mod+W": "Close window",
  "Mod+Q": "Quit",
  "Mod+R": "Reload",
  "Mod+T": "New tab in a browser",
  "Mod+Alt+I": "Developer tools",
};
export const RESERVED_SHORTCUTS_MAC: Readonly<Record<string, string>> = {
  "Mod+H": "Hide Velmora",
  "Mod+Alt+H": "Hide others",
  "Mod+Ctrl+F": "Full screen",
  "Mod+Ctrl+Space": "Emoji & Symbols",
};
export const RESERVED_SHORTCUTS_OTHER: Readonly<Record<string, string>> = {
  F11: "Full screen",
};

/** Why the shortcut can't have the binding, as a sentence for the person; null when it can. */
export function shortcutProblem(
  id: ShortcutId,
  binding: string,
  current: ShortcutBindings,
  isMac: boolean,
): string | null {
  const parts = parseBinding(binding);
  if (!parts) return "That key can’t be used in a shortcut.";
  if (!parts.mod && !parts.ctrl && !/^F\d+$/.test(parts.key)) {
    return `Add ${isMac ? "⌘ or ⌃" : "Ctrl"}, so the shortcut doesn’t type text.`;
  }
  const label = formatBinding(binding, isMac);
  const reserved =
    RESERVED_SHORTCUTS[binding] ??
    (isMac ? RESERVED_SHORTCUTS_MAC : RESERVED_SHORTCUTS_OTHER)[binding];
  if (reserved) return `${label} is ${reserved}.`;
  const other = SHORTCUTS.find(
    (shortcut) => shortcut.id !== id && current[shortcut.id] === binding,
  );
  return other ? `${label} already does “${other.label}”.` : null;
}
