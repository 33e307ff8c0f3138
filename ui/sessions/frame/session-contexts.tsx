/*
 * Hands one page's state down through five nested contexts, so that the transcript and the header
 * can read it without passing props. It renders no markup of its own.
 */
import { type ReactNode, useMemo } from "react";
import { CoopContext } from "../../conversation/coop/coop-context.ts";
import { ComposerControlContext } from "../../conversation/media/composer-control.ts";
import type { FolderRoot } from "../../conversation/steps/file-paths.ts";
import {
  BackgroundTasksContext,
  PendingApprovalCallContext,
  WorkspaceRootContext,
} from "../../conversation/steps/step-contexts.ts";
import type { SessionPage } from "./use-session-page.ts";

export interface SessionContextsProps {
  page: SessionPage;
  root: FolderRoot;
  /** Shows one of the background tasks, where the page can. */
  openTask?: (taskId: string) => void;
  children: ReactNode;
}

/** What every session's page tells its transcript and its header. */
export function SessionContexts({ page, root, openTask, children }: SessionContextsProps) {
  const { live, coop } = page;
  const { tasks } = live;
  // Keeps the value's identity until the tasks or the opener change; a fresh object would rerender
  // its readers with each update. Callers should therefore pass a stable openTask.
  const backgroundTasks = useMemo(() => ({ tasks, open: openTask }), [tasks, openTask]);
  // The payload's shape depends on the kind of request, so callId is optional here. With nothing
  // pending, or a request without a call, the context gets null.
  const payload = live.pending?.payload as { callId?: string } | undefined;
  return (
    <CoopContext value={coop}>
      <WorkspaceRootContext value={root}>
        <PendingApprovalCallContext value={payload?.callId ?? null}>
          <BackgroundTasksContext value={backgroundTasks}>
            <ComposerControlContext value={page.composerControl}>{children}</ComposerControlContext>
          </BackgroundTasksContext>
        </PendingApprovalCallContext>
      </WorkspaceRootContext>
    </CoopContext>
  );
}
