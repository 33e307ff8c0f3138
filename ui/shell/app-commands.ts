import type { MenuCommand } from "@velmora/protocol/desktop-bridge";
import type { ShortcutId } from "@velmora/protocol/shortcuts";
import { useMemo } from "react";
import { useLockNow } from "../client/screen-lock.ts";
import { useOpenSettings } from "../client/settings-address.ts";
import { useGoToTabHome, useNewTemporaryChat } from "../client/tab-routes.ts";
import { useUiStore } from "../client/ui-store.ts";
import { openReportDialog } from "./reports/open-report-dialog.ts";

/** The shortcuts of a browser window, in the order in which they are tried. */
export const browserShortcutCommands: readonly (readonly [ShortcutId, MenuCommand])[] = [
  ["new-chat", "new-chat"],
  ["new-temporary-chat", "new-temporary-chat"],
  ["search", "command-palette"],
  ["settings", "settings"],
  ["toggle-sidebar", "toggle-sidebar"],
  ["report-issue", "report-issue"],
];

/** Does what a menu entry or a shortcut stands for. */
export function useAppCommands(): (command: string) => void {
  const newChat = useGoToTabHome();
  const newTemporaryChat = useNewTemporaryChat();
  const openSettings = useOpenSettings();
  const lock = useLockNow(openSettings);
  return useMemo(() => {
    const { toggleSidebar, setJoinCoopOpen, setPaletteOpen } = useUiStore.getState();
    const openPalette = () => setPaletteOpen(true);
    const commands: Record<MenuCommand, () => void> = {
      "new-chat": newChat,
      "new-temporary-chat": newTemporaryChat,
      settings: () => openSettings(),
      "toggle-sidebar": toggleSidebar,
      lock,
      "join-coop": () => setJoinCoopOpen(true),
      "report-issue": () => openReportDialog("issue", { capture: true }),
      "request-feature": () => openReportDialog("feature"),
      "command-palette": openPalette,
    };
    // A newer desktop app may know more commands; the palette has most things.
    return (command) => (commands[command as MenuCommand] ?? openPalette)();
  }, [newChat, newTemporaryChat, openSettings, lock]);
}
