/*
 * Gathers the places where a session or its folder can be opened and shows them in one submenu
 * with digit keys. The app's own windows come first, then programs on this computer. Both are
 * brought to the same shape, so that rows and keys treat them alike. Without the desktop bridge,
 * only the split view can be among them.
 */
import { useRouter } from "@tanstack/react-router";
import type { SessionSummary } from "@velmora/protocol/domain";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { AppWindow, Code, Columns2, Folder, SquareArrowOutUpRight } from "lucide-react";
import { toast } from "sonner";
import { desktopBridge } from "../client/platform.ts";
import { tabSessionRoutes } from "../client/tab-routes.ts";
import { toastError } from "../client/toast-error.ts";
import { soloParam } from "../client/window-kind.ts";
import { workspaceEnvironment } from "../client/workspace-environment.ts";
import type { IconSource } from "../kit/icon.tsx";
import { MenuGroup, MenuGroupLabel, MenuItem, MenuSeparator } from "../kit/menu.tsx";
import { Submenu } from "../kit/submenu.tsx";
import { MENU_DIGITS, runMenuKey } from "./menu-keys.ts";
import { SplitView } from "./split-view.ts";

export interface OpenInMenuProps {
  session: SessionSummary;
  workspace: WorkspaceSummary | undefined;
  close: () => void;
}

interface Place {
  readonly label: string;
  readonly icon: IconSource;
  readonly open: () => void;
}

/** The other places where a session, or its folder, can be opened; nothing where there are none. */
export function OpenInMenu({ session, workspace, close }: OpenInMenuProps) {
  const windows = useWindows(session);
  const programs = programsFor(workspace);
  // This order decides the digits, and the rows below must count the same way. With two windows,
  // the first program has index 2 in both and so answers to 3, which is why its row adds
  // `windows.length`.
  const all = [...windows, ...programs];
  if (all.length === 0) return null;

  // `Object.fromEntries` turns the numbers into string keys, so index 0 becomes "1", as the
  // keyboard event reports it. The cut at nine keeps out 10, which no single key stands for.
  const digits = all.slice(0, MENU_DIGITS.length).map(({ open }, index) => [index + 1, open]);
  // The label doubles as the React key, so labels have to differ within each of the two lists.
  const row = ({ label, icon, open }: Place, index: number) => (
    <MenuItem key={label} icon={icon} shortcut={MENU_DIGITS[index]} onClick={open}>
      {label}
    </MenuItem>
  );
  return (
    <>
      <Submenu
        icon={SquareArrowOutUpRight}
        label="Open in"
        onKeyDown={(event) => runMenuKey(event, Object.fromEntries(digits), close)}
      >
        {windows.map(row)}
        {programs.length > 0 && (
          <>
            {windows.length > 0 && <MenuSeparator />}
            <MenuGroup>
              <MenuGroupLabel>Open in</MenuGroupLabel>
              {programs.map((program, index) => row(program, windows.length + index))}
            </MenuGroup>
          </>
        )}
      </Submenu>
      <MenuSeparator />
    </>
  );
}

function useWindows({ id, mode }: SessionSummary): Place[] {
  const router = useRouter();
  const { cells, addNextTo } = SplitView();
  const splitView = {
    label: "Split view",
    icon: Columns2,
    // When addNextTo returns something truthy, that is the end of it; otherwise the session opens
    // by ordinary navigation.
    open: () => {
      if (addNextTo(id)) return;
      void router.navigate({ to: tabSessionRoutes[mode], params: { sessionId: id } as never });
    },
  };
  const newWindow = {
    label: "New window",
    icon: AppWindow,
    open: () => void desktopBridge?.openWindow(`#/${mode}/${id}?${soloParam}`).catch(toastError),
  };
  // The split view is offered only for code sessions that no cell shows yet, and a new window only
  // where there is a desktop bridge. In a browser, a work session therefore gets an empty list.
  return [
    ...(mode === "code" && !cells.includes(id) ? [splitView] : []),
    ...(desktopBridge ? [newWindow] : []),
  ];
}

/**
 * The keys are what `files.openIn` is given, the values what people read.
 */
const editors = { cursor: "Cursor", vscode: "VS Code" } as const;

/** What this computer has for a folder that lies on it. */
function programsFor(workspace: WorkspaceSummary | undefined): Place[] {
  if (!desktopBridge || !workspace?.available) return [];
  const { device, files } = desktopBridge;
  // The programs are handed the folder's path, which means something only on the computer where
  // the folder lies.
  if (workspaceEnvironment(workspace, device.id) !== "local") return [];
  const { root } = workspace;
  // An opening can fail in two ways: a promise that resolves to false shows the given problem, and
  // one that rejects goes to toastError.
  const tell = (opening: Promise<boolean>, problem: string) =>
    void opening.then((opened) => opened || toast.error(problem)).catch(toastError);
  return [
    ...Object.entries(editors).map(([editor, label]) => ({
      label,
      icon: Code,
      open: () =>
        tell(
          files.openIn(editor as keyof typeof editors, root),
          `Couldn’t open the folder in ${label}. Is it installed?`,
        ),
    })),
    {
      label: "Finder",
      icon: Folder,
      open: () => tell(files.reveal(root), "That folder isn’t one you opened on this computer."),
    },
  ];
}
