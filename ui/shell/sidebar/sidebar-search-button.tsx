/*
 * A button dressed as a search field, which opens the command palette through the UI store;
 * nothing is typed here.
 */
import { Search } from "lucide-react";
import { shortcutAriaKeys, shortcutLabel, useShortcut } from "../../client/shortcuts.ts";
import { useUiStore } from "../../client/ui-store.ts";
import { Icon } from "../../kit/icon.tsx";

/** Looks like a field, and opens the one of the command palette. */
export function SidebarSearchButton() {
  const setPaletteOpen = useUiStore((state) => state.setPaletteOpen);
  // One binding feeds both the spoken and the visible shortcut, so they can't differ. The visible
  // one is hidden from assistive technology, which gets `aria-keyshortcuts` instead.
  const binding = useShortcut("search");
  return (
    <button
      type="button"
      aria-keyshortcuts={shortcutAriaKeys(binding)}
      onClick={() => setPaletteOpen(true)}
      className="mb-1.5 flex h-8 w-full shrink-0 cursor-default items-center gap-2 rounded-md bg-fill-ghost-hover px-2 text-muted hover:text-secondary"
    >
      <Icon icon={Search} />
      <span className="flex-1 text-left">Search</span>
      <span aria-hidden className="text-xs font-medium narrow:hidden">
        {shortcutLabel(binding)}
      </span>
    </button>
  );
}
