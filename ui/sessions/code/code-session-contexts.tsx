import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import type { ReactNode } from "react";
import { ArtifactPaneContext } from "../../conversation/artifacts/artifact-pane-context.ts";
import { CoopContext } from "../../conversation/coop/coop-context.ts";
import { OpenPathContext } from "../../conversation/markdown/open-path-context.ts";
import {
  BackgroundTasksContext,
  PendingApprovalCallContext,
  WorkspaceRootContext,
} from "../../conversation/steps/step-contexts.ts";
import { RunInTerminalContext } from "../../kit/code/run-in-terminal-context.ts";
import type { SessionPage } from "../frame/use-session-page.ts";
import type { useCodePanes } from "./use-code-panes.ts";

export interface CodeSessionContextsProps {
  page: SessionPage;
  folder: WorkspaceSummary | undefined;
  panes: ReturnType<typeof useCodePanes>;
  children: ReactNode;
}

/** Lets what the transcript shows lead into the panes. */
export function CodeSessionContexts({ page, folder, panes, children }: CodeSessionContextsProps) {
  const { live, coop, isGuest } = page;
  const canOpen = folder?.available === true && !isGuest;
  const payload = live.pending?.payload as { callId?: string } | undefined;
  return (
    <CoopContext value={coop}>
      <WorkspaceRootContext value={folder?.root ?? null}>
        <PendingApprovalCallContext value={payload?.callId ?? null}>
          <BackgroundTasksContext value={{ tasks: live.tasks, open: panes.openTasks }}>
            <OpenPathContext value={canOpen ? panes.openPath : null}>
              <RunInTerminalContext value={canOpen ? panes.runInTerminal : null}>
                <ArtifactPaneContext value={panes.artifactPane}>{children}</ArtifactPaneContext>
              </RunInTerminalContext>
            </OpenPathContext>
          </BackgroundTasksContext>
        </PendingApprovalCallContext>
      </WorkspaceRootContext>
    </CoopContext>
  );
}
