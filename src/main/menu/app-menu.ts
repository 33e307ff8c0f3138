/*
 * Remembers the bindings that each window told and builds the menu from those in force.
 * `setShortcuts` and the closing of a window both lead to `#apply`, which calls `rebuild` only
 * when the bindings differ, and `rebuild` hands the new menus to the `changed` callback. The facts
 * are asked at each build but not watched, so whoever changes them has to call `rebuild`.
 */
import { isDeepStrictEqual } from "node:util";
import { type ShortcutPrefs, shortcutBindings } from "@velmora/protocol/shortcuts";
import type { Menu } from "../../bridge/menu-items.ts";
import type { AppWindow } from "../../runtime/app-window.ts";
import { appMenus, type MenuFacts } from "./app-menus.ts";

/** The application menu, whose keys are those of the person at the window that told theirs last. */
export class AppMenu {
  readonly #facts: () => Pick<MenuFacts, "isMac" | "isLocal" | "isPackaged">;
  readonly #changed: (menus: readonly Menu[]) => void;
  readonly #byWindow = new Map<AppWindow, MenuFacts["bindings"]>();
  #bindings = shortcutBindings();
  #last: AppWindow | null = null;

  constructor(
    facts: () => Pick<MenuFacts, "isMac" | "isLocal" | "isPackaged">,
    changed: (menus: readonly Menu[]) => void,
  ) {
    this.#facts = facts;
    this.#changed = changed;
  }

  get menus(): readonly Menu[] {
    return appMenus({ ...this.#facts(), bindings: this.#bindings });
  }

  /** After the connection changed. */
  rebuild(): void {
    this.#changed(this.menus);
  }

  setShortcuts(window: AppWindow, changes: ShortcutPrefs): void {
    // Has to come before the window enters the map: that way its close listener is added once,
    // however often it tells its keys.
    if (!this.#byWindow.has(window)) window.onClose(() => this.#closed(window));
    const bindings = shortcutBindings(changes);
    this.#byWindow.set(window, bindings);
    this.#last = window;
    this.#apply(bindings);
  }

  #closed(window: AppWindow): void {
    this.#byWindow.delete(window);
    // The menu didn't show this window's keys, so its closing changes nothing.
    if (this.#last !== window) return;
    this.#last = null;
    const other = [...this.#byWindow.values()].at(-1);
    // When no other window has told its keys, the last ones stay in the menu.
    if (other) this.#apply(other);
  }

  #apply(bindings: MenuFacts["bindings"]): void {
    // Compared by content, because equal bindings can come as different objects, and those
    // shouldn't cause a rebuild.
    if (isDeepStrictEqual(bindings, this.#bindings)) return;
    this.#bindings = bindings;
    this.rebuild();
  }
}
