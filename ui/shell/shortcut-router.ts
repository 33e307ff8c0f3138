/*
 * Connects key bindings to app commands and draws nothing. In the desktop app the bindings are
 * handed to the menu and commands come back from it; in a browser a key listener on the window
 * does the matching.
 */
import { useEffect } from "react";
import { desktopBridge } from "../client/platform.ts";
import { matchesShortcut, useShortcuts } from "../client/shortcuts.ts";
import { browserShortcutCommands, useAppCommands } from "./app-commands.ts";

/** Runs commands from the desktop app's menu, whose keys it sets; in a browser, from the keys themselves. */
export function ShortcutRouter(): null {
  const bindings = useShortcuts();
  const run = useAppCommands();
  useEffect(() => {
    desktopBridge?.setShortcuts?.(bindings);
  }, [bindings]);
  useEffect(() => {
    // Returned so that React runs it as the cleanup before subscribing again. No key listener is
    // added in this case, or a shortcut could run its command twice.
    if (desktopBridge) return desktopBridge.onMenu(run);
    const pressed = (event: KeyboardEvent) => {
      const found = browserShortcutCommands.find(([id]) => matchesShortcut(bindings[id], event));
      if (!found) return;
      // Done after a match, so other keys keep their usual effect in the browser.
      event.preventDefault();
      run(found[1]);
    };
    window.addEventListener("keydown", pressed);
    return () => window.removeEventListener("keydown", pressed);
  }, [bindings, run]);
  return null;
}
