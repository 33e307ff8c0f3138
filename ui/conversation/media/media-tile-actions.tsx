import { classNames } from "../../kit/class-names.ts";
import { type MediaAction, MediaActionButtons, MediaActionMenu } from "./media-actions.tsx";

interface Props {
  actions: readonly MediaAction[];
  /** Names the menu that stands for the buttons in a small tile. */
  menuLabel: string;
  /** Classes that hide the buttons, and the menu, by the width of the tile. */
  fit: { readonly buttons: string; readonly menu: string };
}

/** What can be done with a tile, in its corner while somebody is at it. */
export function MediaTileActions({ actions, menuLabel, fit }: Props) {
  return (
    <div
      className={classNames(
        "absolute top-2 right-2 rounded-md bg-surface-popover p-0.5 shadow-popover transition-opacity",
        "opacity-0 group-hover/tile:opacity-100 group-focus-within/tile:opacity-100 has-data-popup-open:opacity-100",
        "narrow:opacity-100 [@media(hover:none)]:opacity-100",
      )}
    >
      <div className={classNames("flex", fit.buttons)}>
        <MediaActionButtons actions={actions} tooltip="bottom" />
      </div>
      <div className={fit.menu}>
        <MediaActionMenu actions={actions} label={menuLabel} tooltip="bottom" />
      </div>
    </div>
  );
}
