/*
 * Carries out the `action` string of a menu item on the window it is given. Names in the `act`
 * table are done here through the window, the system's apps or `quit`; any other name goes to the
 * window's page as a "menu" message. The table is typed over `SystemAction`, so an action added
 * there without an entry here fails the type check.
 */
import { APP } from "@velmora/protocol/app";
import type { AppWindow } from "../../runtime/app-window.ts";
import type { SystemApps } from "../../runtime/system-apps.ts";
import type { SystemAction } from "./app-menus.ts";

/** Does what the menu's items say. What is a command of the window UI, the window's page carries out. */
export function menuActions(needs: {
  readonly apps: Pick<SystemApps, "openExternal">;
  readonly quit: () => void;
}): (action: string, window: AppWindow) => void {
  const act: Readonly<Record<SystemAction, (window: AppWindow) => Promise<void> | void>> = {
    undo: (window) => window.edit("undo"),
    redo: (window) => window.edit("redo"),
    cut: (window) => window.edit("cut"),
    copy: (window) => window.edit("copy"),
    paste: (window) => window.edit("paste"),
    selectAll: (window) => window.edit("selectAll"),
    "actual-size": (window) => window.pressKey("ctrl+0"),
    "zoom-in": (window) => window.pressKey("ctrl+equal"),
    "zoom-out": (window) => window.pressKey("ctrl+minus"),
    "developer-tools": (window) => window.pressKey("ctrl+shift+i"),
    "full-screen": (window) => window.toggleFullScreen(),
    reload: (window) => window.reload(),
    minimize: (window) => window.minimize(),
    close: (window) => window.close(),
    quit: () => needs.quit(),
    documentation: () => needs.apps.openExternal(APP.docs),
  };
  return (action, window) => {
    // Looks at own keys only. A plain lookup would also find inherited names such as "toString"
    // and call them as actions.
    if (!Object.hasOwn(act, action)) {
      window.send("menu", action);
      return;
    }
    // Some entries return a promise and others nothing. Wrapping the result lets one `catch` serve
    // both, so a rejected action ends as a warning and not as an unhandled rejection.
    Promise.resolve(act[action as SystemAction](window)).catch((error) => {
      console.warn(`The menu’s ${action} didn’t work:`, error);
    });
  };
}
