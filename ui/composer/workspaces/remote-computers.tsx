import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { pickWorkspace } from "../../client/pick-workspace.ts";
import { MenuItem, MenuRadioGroup, MenuRadioItem } from "../../kit/menu.tsx";
import { environmentIcons, openFoldersFirstText, useIsLocalConnection } from "./environments.ts";

export interface RemoteComputersProps {
  /** Those on the person's other computers. */
  folders: readonly WorkspaceSummary[];
  /** The chosen computer. */
  current: string | null;
  nameOf: (deviceId: string) => string;
  /** Gets the folder that was used last there, if any can be used. */
  onPick: (folder: string | undefined) => void;
}

/** The person's other computers, as items of a menu. */
export function RemoteComputers({ folders, current, nameOf, onPick }: RemoteComputersProps) {
  const isLocal = useIsLocalConnection();
  const computers = [...new Set(folders.flatMap(({ deviceId }) => deviceId ?? []))];
  if (computers.length === 0) {
    return (
      <MenuItem
        disabled
        description={isLocal ? "Shown when connected to a Velmora server" : openFoldersFirstText}
      >
        No other computers
      </MenuItem>
    );
  }
  return (
    <MenuRadioGroup value={current}>
      {computers.map((id) => {
        const newest = pickWorkspace(folders.filter(({ deviceId }) => deviceId === id));
        return (
          <MenuRadioItem
            key={id}
            value={id}
            icon={environmentIcons.remote}
            disabled={!newest}
            description={newest ? undefined : "Offline"}
            onClick={() => onPick(newest?.id)}
          >
            {nameOf(id)}
          </MenuRadioItem>
        );
      })}
    </MenuRadioGroup>
  );
}
