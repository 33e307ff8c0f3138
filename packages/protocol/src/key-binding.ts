import { z } from "zod";

/*
 * A binding is up to four modifiers and one key, such as `Mod+Shift+N`. `Mod` is the platform's
 * command modifier: Command on macOS, Control elsewhere. `Ctrl` is the Control key of macOS only.
 */

export const NAMED_KEYS: readonly string[] = [
  "ArrowUp",
  "ArrowDown",
  "ArrowLeft",
  "ArrowRight",
  "Enter",
  "Space",
  "Backspace",
  "Delete",
  "Home",
  "End",
  "PageUp",
  "PageDown",
  "Tab",
  "Insert",
];

/** From the physical key that an event reports to the character that a binding uses. */
export const PUNCTUATION: ReadonlyMap<string, string> = new Map([
  ["Comma", ","],
  ["Period", "."],
  ["Slash", "/"],
  ["Semicolon", ";"],
  ["Quote", "'"],
  ["BracketLeft", "["],
  ["BracketRight", "]"],
  ["Backslash", "\\"],
  ["Minus", "-"],
  ["Equal", "="],
  ["Backquote", "`"],
]);
export const PUNCTUATION_KEYS: ReadonlySet<string> = new Set(PUNCTUATION.values());

const FUNCTION_KEY = "F(?:[1-9]|1[0-9]|2[0-4])";
const FUNCTION_KEY_RE = new RegExp(`^${FUNCTION_KEY}$`);
const KEY_RE = new RegExp(`[A-Z0-9]|${FUNCTION_KEY}|[,./;'[\\]\\\\\\-=\`]|${NAMED_KEYS.join("|")}`);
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
  return {
    mod: groups.mod !== undefined,
    ctrl: groups.ctrl !== undefined,
    alt: groups.alt !== undefined,
    shift: groups.shift !== undefined,
    key: groups.key,
  };
}

/** What of a keyboard event decides its binding. */
export interface KeyPress {
  readonly key: string;
  readonly code: string;
  readonly metaKey: boolean;
  readonly ctrlKey: boolean;
  readonly altKey: boolean;
  readonly shiftKey: boolean;
}

/** Null for a modifier alone, Escape and every other key that no binding uses. */
export function bindingOfEvent(event: KeyPress, isMac: boolean): string | null {
  const key = keyOf(event);
  if (key === null) return null;
  const modifiers: string[] = [];
  if (isMac ? event.metaKey : event.ctrlKey) modifiers.push("Mod");
  if (isMac && event.ctrlKey) modifiers.push("Ctrl");
  if (event.altKey) modifiers.push("Alt");
  if (event.shiftKey) modifiers.push("Shift");
  return [...modifiers, key].join("+");
}

export function matchesBinding(binding: string | null, event: KeyPress, isMac: boolean): boolean {
  return binding !== null && bindingOfEvent(event, isMac) === binding;
}

/**
 * The typed letter goes first, so that bindings follow the keyboard's layout. The physical key
 * decides where a modifier changed what was typed (Option+A types "å", Shift+1 types "!").
 */
function keyOf({ key, code }: KeyPress): string | null {
  if (/^[A-Za-z0-9]$/.test(key)) return key.toUpperCase();
  const physical = /^(?:Key([A-Z])|Digit([0-9]))$/.exec(code);
  if (physical) return physical[1] ?? physical[2] ?? null;
  if (FUNCTION_KEY_RE.test(key) || PUNCTUATION_KEYS.has(key)) return key;
  const punctuation = PUNCTUATION.get(code);
  if (punctuation) return punctuation;
  if (code === "Space") return "Space";
  return NAMED_KEYS.includes(key) ? key : null;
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

function keySymbol(key: string, isMac: boolean): string {
  return (isMac ? KEY_SYMBOLS_MAC : KEY_SYMBOLS)[key] ?? key;
}
