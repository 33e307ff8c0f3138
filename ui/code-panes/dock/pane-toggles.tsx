/*
 * Offers the controls that open and close panes: a row of buttons for the common ones and a "More"
 * menu for the rest. What is offered depends on available, and what looks pressed or checked on
 * open; both come from the caller, as this component has no state. When folded, the buttons turn
 * into checkbox items at the top of the menu and call the same onToggle.
 */
import { Ellipsis, Files, Globe, type LucideIcon, SquareTerminal } from "lucide-react";
import { Badge } from "../../kit/badge.tsx";
import type { IconSource } from "../../kit/icon.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import {
  MenuCheckboxItem,
  MenuContent,
  MenuItem,
  MenuRoot,
  MenuSeparator,
  MenuTrigger,
} from "../../kit/menu.tsx";
import { DiffIcon } from "./diff-icon.tsx";
import { type PaneId, paneTitles } from "./pane-kinds.ts";

/** Panes with a button of their own. */
const paneToggleButtons: readonly (readonly [PaneId, IconSource | LucideIcon])[] = [
  ["terminal", SquareTerminal],
  ["diff", DiffIcon],
  ["browser", Globe],
  ["files", Files],
];
/**
 * Together with the buttons above these cover every pane kind; a new kind needs an entry in one of
 * the two lists to be offered here. The const assertion also narrows what onOpen can receive.
 */
const menuPanes = ["tasks", "plan", "artifact", "side"] as const;

export interface PaneTogglesProps {
  /**
   * Marks the toggles only; the items for menuPanes don't show whether their pane is open.
   */
  open: ReadonlySet<PaneId>;
  /** What this person may open here. */
  available: readonly PaneId[];
  /** There is no room for buttons: all panes stand in the menu. */
  folded?: boolean;
  /**
   * Called for opening and closing alike, without the new state, so the caller has to look up
   * which of the two is meant.
   */
  onToggle: (pane: PaneId) => void;
  /**
   * Also called when the pane is open already.
   */
  onOpen: (pane: (typeof menuPanes)[number]) => void;
  /** How many background tasks run. */
  runningTasks: number;
  /** The switch that keeps this computer awake; null where there is none. */
  keepAwake: { readonly on: boolean; readonly set: (on: boolean) => void } | null;
  /** The focus returns to these when their pane closes. */
  buttonRef: (pane: PaneId | "more", button: HTMLButtonElement | null) => void;
}

export function PaneToggles(props: PaneTogglesProps) {
  // The buttonRef callbacks are new functions on each render, so React calls them with null and
  // then with the button again; the receiver has to cope with both. When folded, just "more" is
  // registered.
  const { open, available, onToggle, onOpen, runningTasks, keepAwake, buttonRef } = props;
  // Feeds both the buttons and the folded menu. For a guest with diff, tasks, plan and artifact,
  // diff alone is left here and the other three stand in the menu.
  const toggles = paneToggleButtons.filter(([pane]) => available.includes(pane));
  return (
    <>
      {!props.folded &&
        toggles.map(([pane, icon]) => (
          <IconButton
            key={pane}
            ref={(button) => buttonRef(pane, button)}
            icon={icon}
            label={paneTitles[pane]}
            aria-pressed={open.has(pane)}
            onClick={() => onToggle(pane)}
          />
        ))}
      <MenuRoot>
        <MenuTrigger
          render={
            <IconButton ref={(button) => buttonRef("more", button)} icon={Ellipsis} label="More" />
          }
        />
        <MenuContent align="end">
          {props.folded &&
            toggles.map(([pane]) => (
              <MenuCheckboxItem
                key={pane}
                checked={open.has(pane)}
                onCheckedChange={() => onToggle(pane)}
              >
                {paneTitles[pane]}
              </MenuCheckboxItem>
            ))}
          {menuPanes
            .filter((pane) => available.includes(pane))
            .map((pane) => (
              <MenuItem
                key={pane}
                shortcut={
                  pane === "tasks" &&
                  runningTasks > 0 && <Badge tone="accent">{runningTasks}</Badge>
                }
                onClick={() => onOpen(pane)}
              >
                {paneTitles[pane]}
              </MenuItem>
            ))}
          {keepAwake && (
            <>
              <MenuSeparator />
              <MenuCheckboxItem
                description="Only for this session"
                checked={keepAwake.on}
                onCheckedChange={keepAwake.set}
              >
                Keep computer awake
              </MenuCheckboxItem>
            </>
          )}
        </MenuContent>
      </MenuRoot>
    </>
  );
}
