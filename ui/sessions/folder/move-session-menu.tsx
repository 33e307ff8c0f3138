/*
 * A button with a menu that sends a session to another folder. Listed folders and newly added ones
 * go through the same choice, which moves at once or first asks when background tasks are running.
 * useSessionMove makes the call and holds the target while the move is pending; as long as it
 * does, a badge shows the target and the menu offers to stay.
 */
import type { SessionSummary } from "@velmora/protocol/domain";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { ChevronDown } from "lucide-react";
import { type ReactNode, useContext, useState } from "react";
import { workspaceLabel } from "../../client/workspace-label.ts";
import { BackgroundTasksContext } from "../../conversation/steps/step-contexts.ts";
import { Badge } from "../../kit/badge.tsx";
import { Button } from "../../kit/button.tsx";
import { ConfirmDialog } from "../../kit/confirm-dialog.tsx";
import { Icon } from "../../kit/icon.tsx";
import {
  MenuContent,
  MenuGroup,
  MenuGroupLabel,
  MenuItem,
  MenuRoot,
  MenuSeparator,
  MenuTrigger,
} from "../../kit/menu.tsx";
import { Spinner } from "../../kit/spinner.tsx";
import { Tooltip } from "../../kit/tooltip.tsx";
import { OtherFolders } from "./other-folders.tsx";
import { useFolderAdder } from "./use-folder-adder.tsx";
import { useSessionMove } from "./use-session-move.ts";

export interface MoveSessionMenuProps {
  session: SessionSummary;
  folder: WorkspaceSummary;
  /** What the button shows of the folder. */
  children: ReactNode;
}

/** The folder of a session, and the others of its computer in which it could go on. */
export function MoveSessionMenu({ session, folder, children }: MoveSessionMenuProps) {
  const { waiting, move, stay } = useSessionMove(session);
  // Without a provider above there are no tasks, so the count is 0 and a choice moves the session
  // without asking.
  const tasks = useContext(BackgroundTasksContext)?.tasks ?? [];
  const running = tasks.filter(({ status }) => status === "running").length;
  // The folder that awaits a yes in the dialog. Null keeps the dialog closed.
  const [asked, setAsked] = useState<WorkspaceSummary | null>(null);
  // Every way to a target ends here, so the question about running tasks can't be skipped.
  const choose = (target: WorkspaceSummary) => {
    // The folder picked in the adder can turn out to be the one where the session already works;
    // that is no move.
    if (target.id === folder.id) return;
    if (running > 0) setAsked(target);
    else void move(target);
  };
  // The dialog has to be rendered below, outside the menu, so that it doesn't go away when the
  // menu closes. A null action leaves out the menu item for adding.
  const { adding, action, dialog } = useFolderAdder(folder, choose);

  const { scratch, root } = folder;
  const label = workspaceLabel(folder);
  // Only decides whether the note is shown. Whether the move really waits is told by the answer to
  // the call, which sets waiting.
  const isBusy = session.status === "running" || session.status === "waiting";
  return (
    <>
      <MenuRoot>
        <MenuTrigger
          render={
            <Button
              variant="ghost"
              size="sm"
              title={scratch ? "Move this session to a folder" : root}
              aria-label={scratch ? "No folder: move this session to a folder" : `Folder: ${label}`}
              className="min-w-0 shrink px-1.5 font-normal"
            />
          }
        >
          {children}
          {adding ? (
            <Spinner label="Adding the folder" />
          ) : (
            <Icon icon={ChevronDown} className="size-3.5 text-muted" />
          )}
        </MenuTrigger>
        <MenuContent className="w-72">
          <MenuGroup>
            <MenuGroupLabel>Move this session to</MenuGroupLabel>
            {isBusy && (
              <p className="px-2.5 pb-1 text-muted text-sm">It moves when this reply ends.</p>
            )}
            <OtherFolders beside={folder} canAdd={action !== null} onChoose={choose} />
          </MenuGroup>
          {action && (
            <>
              <MenuSeparator />
              <MenuItem icon={action.icon} onClick={action.run}>
                {action.label}
              </MenuItem>
            </>
          )}
          {waiting && (
            <>
              <MenuSeparator />
              <MenuItem onClick={() => stay(folder)}>
                {scratch ? "Stay without a folder" : `Stay in ${label}`}
              </MenuItem>
            </>
          )}
        </MenuContent>
      </MenuRoot>
      {waiting && (
        <Tooltip content="It moves when this reply ends">
          <Badge tone="accent">Moving to {workspaceLabel(waiting)}</Badge>
        </Tooltip>
      )}
      <ConfirmDialog
        open={asked !== null}
        onOpenChange={() => setAsked(null)}
        tone="primary"
        title={`Move while ${running === 1 ? "a background task runs" : `${running} background tasks run`}?`}
        description={
          asked &&
          `Commands keep running in ${label}, and sub-agents finish their work there. The conversation goes on in ${workspaceLabel(asked)}.`
        }
        confirmLabel="Move"
        onConfirm={() => asked && move(asked)}
      />
      {dialog}
    </>
  );
}
