/*
 * Shows the menu of actions for one file or folder path, placed at an anchor that its parent owns.
 * The menu keeps no open state: a non-null anchor opens it, and closing only calls onClose, so the
 * parent has to drop the anchor. Actions inside the app come from useFiles, while the external
 * editors go through the desktop bridge. An entry whose means are missing is left out rather than
 * shown disabled.
 */
import { toast } from "sonner";
import { copyText } from "../../client/copy-text.ts";
import { desktopBridge, platform } from "../../client/platform.ts";
import {
  absolutePath,
  isOnThisComputer,
  revealWorkspaceFile,
} from "../../client/workspace-files.ts";
import { MenuContent, MenuItem, MenuRoot, MenuSeparator } from "../../kit/menu.tsx";
import { Submenu } from "../../kit/submenu.tsx";
import { isBrowserViewable } from "../browser/serve-to-browser-pane.ts";
import { useFiles } from "./files-context.ts";

const editors = { cursor: "Cursor", vscode: "VS Code" } as const;
/**
 * A platform without an entry here gets "Show in folder" where the label is rendered.
 */
const revealLabels: Readonly<Record<string, string>> = {
  darwin: "Show in Finder",
  win32: "Show in Explorer",
};

export interface FileActionsMenuProps {
  path: string;
  /**
   * Folders are attached with a trailing slash, so "src" goes out as "src/". They also get the
   * terminal entry, and files don't.
   */
  isFolder: boolean;
  /** Where it stands; null while it is closed. */
  anchor: { getBoundingClientRect: () => DOMRect } | null;
  onClose: () => void;
}

/**
 * A falsy result from copyText counts as failure; success stays silent.
 */
const copy = async (text: string) => {
  if (!(await copyText(text))) toast.error("Couldn’t copy to the clipboard.");
};

export function FileActionsMenu({ path, isFolder, anchor, onClose }: FileActionsMenuProps) {
  const { folder, attach, openTerminal, openInBrowser } = useFiles();
  const absolute = absolutePath(folder, path);
  // "src/app/main.ts" gives "main.ts"; a path without a slash is its own name.
  const name = path.split("/").at(-1) ?? path;
  // Undefined unless the folder is available, is on this computer and the desktop bridge exists.
  // That one value decides whether the editor and reveal entries appear.
  const files = folder.available && isOnThisComputer(folder) ? desktopBridge?.files : undefined;

  // Null for folders, for files the browser can't view and where the context offers no browser, so
  // the markup below has a single value to test.
  const showInBrowser = !isFolder && isBrowserViewable(path) ? openInBrowser : null;

  const openIn = async (editor: keyof typeof editors) => {
    // Without files the optional chain yields undefined, which takes the same path as an editor
    // that failed to open.
    if (!(await files?.openIn(editor, absolute)))
      toast.error(`Couldn’t open ${name} in ${editors[editor]}. Is it installed?`);
  };
  return (
    <MenuRoot open={anchor !== null} onOpenChange={(open) => !open && onClose()}>
      <MenuContent anchor={anchor ?? undefined} sideOffset={0}>
        <MenuItem onClick={() => attach(isFolder ? `${path}/` : path)}>Attach as context</MenuItem>
        <Submenu label="Copy">
          <MenuItem onClick={() => copy(absolute)}>Absolute path</MenuItem>
          <MenuItem onClick={() => copy(path)}>Relative path</MenuItem>
          <MenuItem onClick={() => copy(name)}>Filename</MenuItem>
        </Submenu>
        {(files || showInBrowser) && (
          <>
            <MenuSeparator />
            <Submenu label="Open in">
              {showInBrowser && (
                <MenuItem onClick={() => showInBrowser(path)}>Browser pane</MenuItem>
              )}
              {files && (
                <>
                  <MenuItem onClick={() => openIn("cursor")}>{editors.cursor}</MenuItem>
                  <MenuItem onClick={() => openIn("vscode")}>{editors.vscode}</MenuItem>
                </>
              )}
            </Submenu>
            {files && (
              <MenuItem onClick={() => revealWorkspaceFile(folder, { name, path })}>
                {revealLabels[platform] ?? "Show in folder"}
              </MenuItem>
            )}
          </>
        )}
        {isFolder && (
          <>
            <MenuSeparator />
            <MenuItem onClick={() => openTerminal(path)}>Open in terminal</MenuItem>
          </>
        )}
      </MenuContent>
    </MenuRoot>
  );
}
