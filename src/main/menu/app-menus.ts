/*
 * Builds the whole menu as plain data from four facts. What an item does is only a string in
 * `action`, which other code carries out. The helpers `command`, `system` and `native` all go
 * through `item`: the first takes its keys from the person's bindings, the other two from fixed
 * ones given here. Settings, quit, lock and the development items are made before the list, since
 * the facts decide where or whether they stand.
 */
import { APP } from "@velmora/protocol/app";
import type { MenuCommand } from "@velmora/protocol/desktop-bridge";
import { formatBinding } from "@velmora/protocol/key-binding";
import type { ShortcutBindings, ShortcutId } from "@velmora/protocol/shortcuts";
import type { Menu, MenuItem } from "../../bridge/menu-items.ts";

/** What an item does that isn't a command of the window UI. */
export type SystemAction =
  | "undo"
  | "redo"
  | "cut"
  | "copy"
  | "paste"
  | "selectAll"
  | "actual-size"
  | "zoom-in"
  | "zoom-out"
  | "full-screen"
  | "reload"
  | "developer-tools"
  | "minimize"
  | "close"
  | "quit"
  | "documentation";

export interface MenuFacts {
  /**
   * Decides the layout, some of the fixed keys and how keys are written out.
   */
  readonly isMac: boolean;
  readonly bindings: ShortcutBindings;
  /** The app runs its own backend, which alone has a screen lock. */
  readonly isLocal: boolean;
  /**
   * When false, the View menu also gets the developer tools and a reload.
   */
  readonly isPackaged: boolean;
}

/** The application menu. A line between items stands where an item is null. */
export function appMenus({ isMac, bindings, isLocal, isPackaged }: MenuFacts): Menu[] {
  // `binding` is the neutral form and `keys` the text to show: off the Mac, "Mod+J" gives
  // "Ctrl+J". A null binding gives empty text, not null.
  const item = (label: string, action: string, binding: string | null, isNative = false) => ({
    label,
    action,
    binding,
    keys: binding === null ? "" : formatBinding(binding, isMac),
    isNative,
  });
  // The binding is null in two cases: the item names no shortcut, or the person took the shortcut
  // away. Both show no keys.
  const command = (label: string, action: MenuCommand, shortcut?: ShortcutId): MenuItem =>
    item(label, action, shortcut ? bindings[shortcut] : null);
  // Unlike `native`, this leaves `isNative` false, so the item isn't marked as one whose key the
  // browser handles.
  const system = (label: string, action: SystemAction, binding: string | null = null) =>
    item(label, action, binding);
  /** Browsers know the key already. */
  const native = (label: string, action: SystemAction, binding: string) =>
    item(label, action, binding, true);

  // Shared by two places in the list below, of which one is used: the menu named after the app on
  // a Mac, File elsewhere.
  const settings = command("Settings…", "settings", "settings");
  const quit = system(isMac ? `Quit ${APP.name}` : "Quit", "quit", "Mod+Q");
  // The line comes with the lock, so that no stray line is left where there is no lock. Off the
  // Mac and on a server, File thus ends with the co-op item, Settings, a line and Quit.
  const lock = isLocal ? [null, command(`Lock ${APP.name}`, "lock", "lock")] : [];
  const development = isPackaged
    ? []
    : [
        native("Toggle Developer Tools", "developer-tools", isMac ? "Mod+Alt+I" : "Mod+Shift+I"),
        native("Reload", "reload", "Mod+R"),
      ];
  // Gives six menus on a Mac, with the app's own first, and five elsewhere, starting with File.
  return [
    ...(isMac ? [{ label: APP.name, items: [settings, null, quit] }] : []),
    {
      label: "File",
      items: [
        command("New Chat", "new-chat", "new-chat"),
        command("New Temporary Chat", "new-temporary-chat", "new-temporary-chat"),
        null,
        // For a link that didn't open the app by itself, which the person then pastes.
        command("Join a Co-op Session…", "join-coop"),
        ...lock,
        ...(isMac ? [] : [settings, null, quit]),
      ],
    },
    {
      label: "Edit",
      items: [
        native("Undo", "undo", "Mod+Z"),
        native("Redo", "redo", "Mod+Shift+Z"),
        null,
        native("Cut", "cut", "Mod+X"),
        native("Copy", "copy", "Mod+C"),
        native("Paste", "paste", "Mod+V"),
        native("Select All", "selectAll", "Mod+A"),
      ],
    },
    {
      label: "View",
      items: [
        command("Toggle Sidebar", "toggle-sidebar", "toggle-sidebar"),
        command("Search", "command-palette", "search"),
        null,
        native("Actual Size", "actual-size", "Mod+0"),
        native("Zoom In", "zoom-in", "Mod+="),
        native("Zoom Out", "zoom-out", "Mod+-"),
        null,
        native("Toggle Full Screen", "full-screen", isMac ? "Mod+Ctrl+F" : "F11"),
        ...development,
      ],
    },
    {
      label: "Window",
      items: [system("Minimize", "minimize", "Mod+M"), system("Close Window", "close", "Mod+W")],
    },
    {
      label: "Help",
      items: [
        command("Report an Issue…", "report-issue", "report-issue"),
        command("Request a Feature…", "request-feature"),
        null,
        system(`${APP.name} Documentation`, "documentation"),
      ],
    },
  ];
}
