/*
 * A binding is up to four modifiers and one key, such as `Mod+Shift+N`. `Mod` is the platform's
 * command modifier: Command on macOS, Control elsewhere. `Ctrl` is the Control key of macOS only.
 */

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

export const FUNCTION_KEY = "F(?:[1-9]|1[0-9]|2[0-4])";
const FUNCTION_KEY_RE = new RegExp(`^${FUNCTION_KEY}$`);
