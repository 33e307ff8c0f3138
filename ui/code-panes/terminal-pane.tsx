/*
 * Lays out the Terminal pane: a tab strip, a menu and one panel per shell. The list of shells and
 * the active one live in useTerminals; this component only draws them and passes clicks back. Each
 * panel hands its handle up when it mounts, which is how Clear and waiting commands reach a shell.
 */
import { Plus, X } from "lucide-react";
import { lazy, Suspense } from "react";
import { classNames } from "../kit/class-names.ts";
import { IconButton } from "../kit/icon-button.tsx";
import { MenuItem } from "../kit/menu.tsx";
import { PaneFrame, PaneTitle } from "./dock/pane-frame.tsx";
import { FolderNote } from "./folder-note.tsx";
import type { PaneContentProps } from "./pane-files.ts";
import { PaneLoading } from "./pane-note.tsx";
import { useTerminals } from "./terminal/use-terminals.ts";

/** The terminal's widget is large: it loads with the first shell. */
const LazyTerminalPanel = lazy(() => import("./terminal/terminal-panel.tsx"));

export default function TerminalPane({ frame, folder, terminalWork }: PaneContentProps) {
  // A folder that isn't there yet counts as unavailable too.
  const available = folder?.available === true;
  const { commands, folders } = terminalWork;
  // Called before the early return below, because hooks must run in the same order on every
  // render. It gets frame.close since closing the last shell closes the pane.
  const terminals = useTerminals(commands, folders, available, frame.close);
  const { list, active } = terminals;
  if (!available) {
    return (
      <PaneFrame frame={frame} title="Terminal">
        <FolderNote folder={folder} />
      </PaneFrame>
    );
  }
  // A lone shell needs no number. Ids stay fixed, so closing 1 of three leaves "Terminal 2" and
  // "Terminal 3".
  const labelOf = (id: number) => (list.length === 1 ? "Terminal" : `Terminal ${id}`);
  // Inactive panels are hidden with CSS and stay mounted, because unmounting one closes its shell.
  // Calls to open are wrapped in arrows since its first parameter is a folder, and a bare handler
  // would pass the click event there.
  return (
    <PaneFrame
      frame={frame}
      title="Terminal"
      start={
        <>
          {list.length === 1 && <PaneTitle>Terminal</PaneTitle>}
          {list.length > 1 && (
            <nav aria-label="Terminals" className="flex min-w-0 gap-0.5 overflow-x-auto text-sm">
              {list.map(({ id, dir }) => (
                <span
                  key={id}
                  className={classNames(
                    "flex shrink-0 items-center rounded-sm",
                    id === active && "bg-fill-ghost-hover",
                  )}
                >
                  <button
                    type="button"
                    title={dir}
                    aria-current={id === active || undefined}
                    onClick={() => terminals.activate(id)}
                    className="h-6 pr-1 pl-2"
                  >
                    {labelOf(id)}
                  </button>
                  <IconButton
                    size="xs"
                    icon={X}
                    label={`Close ${labelOf(id)}`}
                    onClick={() => terminals.close(id)}
                  />
                </span>
              ))}
            </nav>
          )}
          <IconButton size="xs" icon={Plus} label="New terminal" onClick={() => terminals.open()} />
        </>
      }
      menu={
        <>
          <MenuItem onClick={() => terminals.open()}>New terminal</MenuItem>
          <MenuItem onClick={terminals.clear}>Clear</MenuItem>
        </>
      }
    >
      <Suspense fallback={<PaneLoading label="Starting the terminal" />}>
        {list.map(({ id, dir }) => (
          <div
            key={id}
            className={classNames("min-h-0 flex-1 flex-col", id === active ? "flex" : "hidden")}
          >
            <LazyTerminalPanel
              workspaceId={folder.id}
              dir={dir}
              label={labelOf(id)}
              onHandle={(handle) => terminals.setHandle(id, handle)}
            />
          </div>
        ))}
      </Suspense>
    </PaneFrame>
  );
}
