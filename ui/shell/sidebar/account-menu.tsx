/*
 * Draws the bar at the foot of the sidebar: the account button with its menu, and a separate
 * button for reporting an issue. Menu entries open settings, reports, outside pages or one of two
 * dialogs whose open state is held here. Shortcut labels come from the current bindings, so they
 * follow a change of keys. The last entry depends on the mode: it locks the app in local mode and
 * logs out otherwise.
 */
import {
  BookOpen,
  Bug,
  ChartColumn,
  ChevronsUpDown,
  CircleQuestionMark,
  Gift,
  Keyboard,
  Lightbulb,
  Lock,
  LogOut,
  Palette,
  Settings,
  SquareArrowOutUpRight,
} from "lucide-react";
import { useAccount } from "../../client/account-queries.ts";
import { isLocalMode } from "../../client/auth-flags.ts";
import { logOut } from "../../client/auth-flows.ts";
import { usePrefs, useSetPref } from "../../client/prefs-queries.ts";
import { useLockNow } from "../../client/screen-lock.ts";
import { useOpenSettings } from "../../client/settings-address.ts";
import { shortcutLabel, useShortcuts } from "../../client/shortcuts.ts";
import { toastError } from "../../client/toast-error.ts";
import { useDialogState } from "../../client/use-dialog-state.ts";
import { Avatar } from "../../kit/avatar.tsx";
import { Icon } from "../../kit/icon.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import {
  MenuContent,
  MenuGroup,
  MenuGroupLabel,
  MenuItem,
  MenuRadioGroup,
  MenuRadioItem,
  MenuRoot,
  MenuSeparator,
  MenuTrigger,
} from "../../kit/menu.tsx";
import { Submenu } from "../../kit/submenu.tsx";
import { LazyDialog } from "../lazy-dialog.tsx";
import { openReportDialog } from "../reports/open-report-dialog.ts";
import { ShortcutsDialog } from "../shortcuts-dialog.ts";
import { useWhatsNewNotes } from "../whats-new/use-whats-new-notes.ts";
import { WhatsNewDialog } from "../whats-new/whats-new-dialog.tsx";
import { ConnectionMenuItem } from "./connection-menu-item.tsx";
import { AppsMenu, ExternalItem, LearnMoreMenu } from "./external-menus.tsx";

/**
 * The keys are the values stored in the preferences and the texts are what the menu shows, in this
 * order. Renaming a key would leave stored choices without a label.
 */
export const themeOptions = { system: "System", light: "Light", dark: "Dark" } as const;

/** Who is signed in, and what concerns them. */
export function AccountMenu() {
  // May be undefined, so the role and the username are left out until there is an account.
  const { account } = useAccount();
  // Takes an optional section, such as “usage” or “connection”. The plain Settings entry wraps it
  // in a function so that the click event is not passed as the section.
  const openSettings = useOpenSettings();
  const bindings = useShortcuts();
  // Called in both modes because hooks may not be conditional, although the entry that uses it
  // appears in local mode alone.
  const lockNow = useLockNow(openSettings);
  // With no notes the “What’s new” entry is hidden, while its dialog stays mounted below and
  // simply has nothing that opens it.
  const notes = useWhatsNewNotes();
  // Both dialog states live here and the dialogs are rendered beside the menu, not in it. Choosing
  // an entry closes the menu, and a dialog inside it would go away too.
  const shortcuts = useDialogState();
  const news = useDialogState();
  // Uses || and not ??, so an empty name also becomes “You”; the avatar gets the same text.
  const name = account?.name || "You";
  // The two ways to report an issue differ: the button in the bar asks for a capture, whereas the
  // menu entry and its shortcut label stand for a report opened without that option. A failed
  // log-out is shown as a toast, since nothing else waits for its promise.
  return (
    <div className="flex h-13 shrink-0 items-center gap-1 border-t border-subtle px-2">
      <MenuRoot>
        <MenuTrigger className="flex h-9 min-w-0 cursor-default items-center gap-2 rounded-md px-1 hover:bg-fill-ghost-hover data-popup-open:bg-fill-ghost-hover">
          <Avatar name={name} avatar={account?.avatar} size="md" />
          <span className="truncate font-name">{name}</span>
          {account && (
            <span className="shrink-0 text-sm text-muted">
              · {account.role === "admin" ? "Admin" : "Member"}
            </span>
          )}
          <Icon icon={ChevronsUpDown} className="size-3.5 text-muted" />
        </MenuTrigger>
        <MenuContent side="top" className="w-64">
          <MenuGroup>
            {account && <MenuGroupLabel>{account.username}</MenuGroupLabel>}
            <MenuItem
              icon={Settings}
              shortcut={shortcutLabel(bindings.settings)}
              onClick={() => openSettings()}
            >
              Settings
            </MenuItem>
            <MenuItem icon={ChartColumn} onClick={() => openSettings("usage")}>
              Usage
            </MenuItem>
            <MenuItem icon={Keyboard} onClick={shortcuts.show}>
              Keyboard shortcuts
            </MenuItem>
            <ConnectionMenuItem onClick={() => openSettings("connection")} />
            <AppearanceMenu />
          </MenuGroup>
          <MenuSeparator />
          <MenuItem
            icon={Bug}
            shortcut={shortcutLabel(bindings["report-issue"])}
            onClick={() => openReportDialog("issue")}
          >
            Report an issue
          </MenuItem>
          <MenuItem icon={Lightbulb} onClick={() => openReportDialog("feature")}>
            Request a feature
          </MenuItem>
          <ExternalItem icon={CircleQuestionMark} to="docs">
            Get help
          </ExternalItem>
          <MenuSeparator />
          {notes.length > 0 && (
            <MenuItem icon={Gift} onClick={news.show}>
              What’s new
            </MenuItem>
          )}
          <AppsMenu icon={SquareArrowOutUpRight} />
          <LearnMoreMenu icon={BookOpen} />
          <MenuSeparator />
          {isLocalMode() ? (
            <MenuItem icon={Lock} shortcut={shortcutLabel(bindings.lock)} onClick={lockNow}>
              Lock Velmora
            </MenuItem>
          ) : (
            <MenuItem icon={LogOut} onClick={() => void logOut().catch(toastError)}>
              Log out
            </MenuItem>
          )}
        </MenuContent>
      </MenuRoot>
      <IconButton
        icon={Bug}
        label="Report an issue"
        className="ml-auto"
        onClick={() => openReportDialog("issue", { capture: true })}
      />
      <LazyDialog state={shortcuts} dialog={ShortcutsDialog} />
      <WhatsNewDialog notes={notes} open={news.open} onOpenChange={news.onOpenChange} />
    </div>
  );
}

/**
 * A submenu that shows the current theme as its hint, so it can be read without opening. Choosing
 * an option writes the preference, and the new value comes back through usePrefs; no copy is held
 * here that could drift from it.
 */
function AppearanceMenu() {
  // Until the preferences have loaded, “system” is shown as the choice.
  const theme = usePrefs().prefs?.appearance.theme ?? "system";
  // The path names the one setting to change: choosing Dark sends “dark” for appearance.theme and
  // mentions no other preference.
  const { mutate: setPref } = useSetPref();
  return (
    <Submenu icon={Palette} label="Appearance" hint={themeOptions[theme]}>
      <MenuRadioGroup
        value={theme}
        onValueChange={(value) => setPref({ path: ["appearance", "theme"], value })}
      >
        {Object.entries(themeOptions).map(([value, label]) => (
          <MenuRadioItem key={value} value={value}>
            {label}
          </MenuRadioItem>
        ))}
      </MenuRadioGroup>
    </Submenu>
  );
}
