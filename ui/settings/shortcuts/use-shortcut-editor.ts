/*
 * Holds the state behind editing shortcuts and saves the results as preferences. Recording an id
 * leads to a press, which is checked against the current bindings and then stored, or refused with
 * a message while recording goes on. Saves run through one helper that clears the old error and
 * catches a new one.
 */
import {
  SHORTCUTS,
  type ShortcutBindings,
  type ShortcutId,
  shortcutProblem,
} from "@velmora/protocol/shortcuts";
import { useEffect, useState } from "react";
import { describeError } from "../../client/describe-error.ts";
import { desktopBridge, isMac } from "../../client/platform.ts";
import { usePrefs, useResetPref, useSetPref } from "../../client/prefs-queries.ts";
import { useShortcuts } from "../../client/shortcuts.ts";

const allOff = Object.fromEntries(SHORTCUTS.map(({ id }) => [id, null])) as ShortcutBindings;

/** Changing the shortcuts: which one waits for its new keys, and what went wrong with which. */
export function useShortcutEditor() {
  const changes = usePrefs().prefs?.shortcuts ?? {};
  const bindings = useShortcuts();
  const { mutateAsync: setPref } = useSetPref();
  const { mutateAsync: resetPref } = useResetPref();
  const [recording, setRecording] = useState<ShortcutId | null>(null);
  const [error, setError] = useState<{ id: ShortcutId; message: string } | null>(null);

  // The desktop's menu would take its own keys before the window could see them.
  useEffect(() => {
    if (!recording) return;
    desktopBridge?.setShortcuts(allOff);
    // Runs when recording ends, when the bindings change and on unmount, so the desktop doesn't
    // stay without its shortcuts.
    return () => desktopBridge?.setShortcuts(bindings);
  }, [recording, bindings]);

  const attempt = async (id: ShortcutId, change: () => Promise<unknown>) => {
    setError(null);
    try {
      await change();
    } catch (failure) {
      setError({ id, message: describeError(failure).message });
    }
  };
  // Choosing the default removes the stored change instead of saving an equal value, so the
  // shortcut counts as unchanged again.
  const apply = (id: ShortcutId, binding: string | null) =>
    attempt(id, () =>
      binding === SHORTCUTS.find((shortcut) => shortcut.id === id)?.binding
        ? resetPref(["shortcuts", id])
        : setPref({ path: ["shortcuts", id], value: binding }),
    );

  return {
    bindings,
    // Null is a stored change that means off, so only undefined counts as unchanged.
    isChanged: (id: ShortcutId) => changes[id] !== undefined,
    anyChanged: SHORTCUTS.some(({ id }) => changes[id] !== undefined),
    recording,
    error,
    record: (id: ShortcutId) => {
      setError(null);
      setRecording(id);
    },
    cancel: () => {
      setError(null);
      setRecording(null);
    },
    press: (id: ShortcutId, binding: string) => {
      const message = shortcutProblem(id, binding, bindings, isMac);
      if (message) {
        setError({ id, message });
        return;
      }
      // Recording ends before the save does. If the save fails, the message appears at the row
      // afterwards.
      setRecording(null);
      void apply(id, binding);
    },
    turnOff: (id: ShortcutId) => apply(id, null),
    reset: (id: ShortcutId) => attempt(id, () => resetPref(["shortcuts", id])),
    resetAll: () => attempt("new-chat", () => resetPref(["shortcuts"])),
  };
}
