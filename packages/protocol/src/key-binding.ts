/*
 * Defines which texts are shortcuts and turns them into what menus and people see. One regular
 * expression is the source of the grammar: the schema validates with it, and `parseBinding` splits
 * a text into modifiers and a key by its named groups. The accelerator and both label functions
 * start from those parts, so they agree on what counts as a binding.
 */
import { z } from "zod";
import { FUNCTION_KEY, NAMED_KEYS } from "./key-press.ts";

/**
 * Only its source is used, inside the anchored expression below. The doubled backslashes leave an
 * escaped bracket, backslash and hyphen in the character class; an unescaped hyphen there would
 * form a range.
 */
const KEY_RE = new RegExp(`[A-Z0-9]|${FUNCTION_KEY}|[,./;'[\\]\\\\\\-=\`]|${NAMED_KEYS.join("|")}`);
/**
 * The fixed order of modifiers gives each combination a single spelling, which lets
 * `matchesBinding` compare strings. The group around the key makes `^` and `$` hold for all its
 * alternatives. "F1" first tries F as a letter, fails at the end and then matches as a function
 * key.
 */
export const BINDING_RE = new RegExp(
  `^(?<mod>Mod\\+)?(?<ctrl>Ctrl\\+)?(?<alt>Alt\\+)?(?<shift>Shift\\+)?(?<key>${KEY_RE.source})$`,
);

export const ShortcutBinding = z.string().regex(BINDING_RE, "Not a shortcut");
export type ShortcutBinding = z.infer<typeof ShortcutBinding>;

export interface BindingParts {
  mod: boolean;
  ctrl: boolean;
  alt: boolean;
  shift: boolean;
  key: string;
}

export function parseBinding(text: string): BindingParts | null {
  const groups = BINDING_RE.exec(text)?.groups;
  if (!groups?.key) return null;
  // A named group that took no part in the match is undefined, so "Mod+Shift+N" gives true for
  // `mod` and `shift`, false for the other two, and "N" as the key.
  return {
    mod: groups.mod !== undefined,
    ctrl: groups.ctrl !== undefined,
    alt: groups.alt !== undefined,
    shift: groups.shift !== undefined,
    key: groups.key,
  };
}

/** Keys that the desktop's menus call by another name. */
export const ACCELERATOR_KEYS: Readonly<Record<string, string>> = {
  ArrowUp: "Up",
  ArrowDown: "Down",
  ArrowLeft: "Left",
  ArrowRight: "Right",
  Enter: "Return",
};

/** The binding as a desktop menu takes it. */
export function toAccelerator(binding: string | null | undefined): string | undefined {
  // Null, undefined and an empty text skip the parsing and end as undefined, just like a text that
  // doesn't parse.
  const parts = binding ? parseBinding(binding) : null;
  if (!parts) return undefined;
  const names: string[] = [];
  if (parts.mod) names.push("CmdOrCtrl");
  if (parts.ctrl) names.push("Ctrl");
  if (parts.alt) names.push("Alt");
  if (parts.shift) names.push("Shift");
  return [...names, ACCELERATOR_KEYS[parts.key] ?? parts.key].join("+");
}

export const KEY_SYMBOLS: Readonly<Record<string, string>> = {
  ArrowUp: "↑",
  ArrowDown: "↓",
  ArrowLeft: "←",
  ArrowRight: "→",
};
/**
 * Adds to the arrows the keys that get a sign only on macOS; elsewhere they show their names.
 */
export const KEY_SYMBOLS_MAC: Readonly<Record<string, string>> = {
  ...KEY_SYMBOLS,
  Enter: "↩",
  Backspace: "⌫",
  Delete: "⌦",
  Tab: "⇥",
};

/** The labels of the keys, to be drawn side by side. */
export function bindingKeycaps(binding: string, isMac: boolean): string[] {
  const parts = parseBinding(binding);
  if (!parts) return [binding];
  const caps: string[] = [];
  if (parts.mod) caps.push(isMac ? "⌘" : "Ctrl");
  if (parts.ctrl) caps.push("⌃");
  if (parts.alt) caps.push(isMac ? "⌥" : "Alt");
  if (parts.shift) caps.push("Shift");
  return [...caps, keySymbol(parts.key, isMac)];
}

/** The binding as one label for running text, written as the platform does: ⇧⌘N or Ctrl+Shift+N. */
export function formatBinding(binding: string, isMac: boolean): string {
  const parts = parseBinding(binding);
  if (!parts) return binding;
  const names: string[] = [];
  // Command stands last here, right before the key, whereas the keycaps begin with it.
  if (isMac) {
    if (parts.ctrl) names.push("⌃");
    if (parts.alt) names.push("⌥");
    if (parts.shift) names.push("⇧");
    if (parts.mod) names.push("⌘");
  } else {
    if (parts.mod) names.push("Ctrl");
    if (parts.alt) names.push("Alt");
    if (parts.shift) names.push("Shift");
  }
  return [...names, keySymbol(parts.key, isMac)].join(isMac ? "" : "+");
}

/**
 * A key without a symbol, such as "N" or "Space", is its own label.
 */
function keySymbol(key: string, isMac: boolean): string {
  return (isMac ? KEY_SYMBOLS_MAC : KEY_SYMBOLS)[key] ?? key;
}
