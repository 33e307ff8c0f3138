import { Ellipsis } from "lucide-react";
import type { IconSource } from "../../kit/icon.tsx";
import { IconButton, type IconButtonProps } from "../../kit/icon-button.tsx";
import { MenuContent, MenuItem, MenuRoot, MenuTrigger } from "../../kit/menu.tsx";

/** Something to do with a picture, a clip or a sound. */
export interface MediaAction {
  readonly id: string;
  readonly label: string;
  readonly icon: IconSource;
  readonly run: () => void;
}

interface ButtonsProps extends Omit<IconButtonProps, "icon" | "label" | "onClick"> {
  actions: readonly MediaAction[];
}

export function MediaActionButtons({ actions, ...look }: ButtonsProps) {
  return actions.map(({ id, label, icon, run }) => (
    <IconButton key={id} {...look} icon={icon} label={label} onClick={run} />
  ));
}

interface MenuProps extends Omit<IconButtonProps, "icon" | "onClick"> {
  actions: readonly MediaAction[];
}

/** The same as one button, where there is no room for all of them. */
export function MediaActionMenu({ actions, ...look }: MenuProps) {
  return (
    <MenuRoot>
      <MenuTrigger render={<IconButton {...look} icon={Ellipsis} />} />
      <MenuContent align="end">
        {actions.map(({ id, label, icon, run }) => (
          <MenuItem key={id} icon={icon} onClick={run}>
            {label}
          </MenuItem>
        ))}
      </MenuContent>
    </MenuRoot>
  );
}
