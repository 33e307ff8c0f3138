import { bindingKeycaps, formatBinding, parseBinding } from "@velmora/protocol/key-binding";
import { type KeyPress, matchesBinding } from "@velmora/protocol/key-press";
import {
  type ShortcutBindings,
  type ShortcutId,
  shortcutBindings,
} from "@velmora/protocol/shortcuts";
import { useMemo } from "react";
import { isMac } from "./platform.ts";
import { usePrefs } from "./prefs-queries.ts";

/** Every shortcut with the keys that the person gave it; null for those turned off. */
export function useShortcuts(): ShortcutBindings {
  const changes = usePrefs().prefs?.shortcuts;
  return useMemo(() => shortcutBindings(changes), [changes]);
}

export const useShortcut = (id: ShortcutId) => useShortcuts()[id];

export const matchesShortcut = (binding: string | null, event: KeyPress) =>
  matchesBinding(binding, event, isMac);

/** The keys one by one, to be drawn side by side. */
export const shortcutKeycaps = (binding: string | null) =>
  binding === null ? null : bindingKeycaps(binding, isMac);

export const shortcutLabel = (binding: string | null) =>
  binding === null ? undefined : formatBinding(binding, isMac);

/** The keys as `aria-keyshortcuts` names them. */
export function shortcutAriaKeys(binding: string | null, onMac = isMac): string | undefined {
  const parts = binding === null ? null : parseBinding(binding);
  if (!parts) return undefined;
  const keys = [
    parts.mod && (onMac ? "Meta" : "Control"),
    parts.ctrl && "Control",
    parts.alt && "Alt",
    parts.shift && "Shift",
    parts.key,
  ];
  return keys.filter(Boolean).join("+");
}
