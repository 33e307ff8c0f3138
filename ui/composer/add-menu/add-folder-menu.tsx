/*
 * Offers folders for the conversation as a submenu: known ones first, then ways to get another.
 * Choosing a known folder reports its id at once, while the desktop app can also open a new one,
 * which is reported after it has been added. The codespace entry only leads to the settings.
 */
import { Cloud, Folder, FolderPlus } from "lucide-react";
import { byLastUsed } from "../../client/by-last-used.ts";
import { desktopBridge } from "../../client/platform.ts";
import { useOpenSettings } from "../../client/settings-address.ts";
import { toastError } from "../../client/toast-error.ts";
import { workspaceLabel } from "../../client/workspace-label.ts";
import { useWorkspaces } from "../../client/workspace-queries.ts";
import { addTrustedFolder } from "../../client/workspace-trust.ts";
import { MenuItem, MenuSeparator } from "../../kit/menu.tsx";
import { Submenu } from "../../kit/submenu.tsx";

/** Lets the conversation work in a folder. */
export function AddFolderMenu({ onAddFolder }: { onAddFolder: (workspaceId: string) => void }) {
  const { data: workspaces = [] } = useWorkspaces();
  const openSettings = useOpenSettings();
  // Scratch workspaces and those that can't be reached now are left out.
  const folders = byLastUsed(workspaces.filter(({ available, scratch }) => available && !scratch));

  const openFolder = async () => {
    try {
      const folder = await addTrustedFolder();
      // Without a folder in return nothing is added and no error is shown.
      if (folder) onAddFolder(folder.id);
    } catch (error) {
      toastError(error);
    }
  };

  // Outside the desktop app an empty list gets a disabled row that says why. Folders over SSH show
  // no root path.
  return (
    <Submenu label="Add folder" icon={FolderPlus}>
      {folders.map((folder) => (
        <MenuItem
          key={folder.id}
          icon={Folder}
          description={folder.kind === "ssh" ? undefined : folder.root}
          onClick={() => onAddFolder(folder.id)}
        >
          {workspaceLabel(folder)}
        </MenuItem>
      ))}
      {folders.length > 0 && <MenuSeparator />}
      {desktopBridge ? (
        <MenuItem icon={FolderPlus} onClick={openFolder}>
          Open folder…
        </MenuItem>
      ) : (
        !folders.length && (
          <MenuItem disabled description="Folders on your computer come from the desktop app.">
            No folder available
          </MenuItem>
        )
      )}
      <MenuItem icon={Cloud} onClick={() => openSettings("cloud")}>
        Use a codespace…
      </MenuItem>
    </Submenu>
  );
}
