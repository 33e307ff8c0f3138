/*
 * Wraps a Code session's transcript in the contexts through which its content opens tasks, paths,
 * terminals and artifacts in the panes beside it.
 */
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import type { ReactNode } from "react";
import { ArtifactPaneContext } from "../../conversation/artifacts/artifact-pane-context.ts";
import { OpenPathContext } from "../../conversation/markdown/open-path-context.ts";
import { RunInTerminalContext } from "../../kit/code/run-in-terminal-context.ts";
import { SessionContexts } from "../frame/session-contexts.tsx";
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
  // Paths and the terminal need a folder that is available and a user who is no guest; otherwise
  // their contexts hold null. The comparison with `true` also covers a folder that is still
  // undefined. Tasks and the artifact pane don't depend on it.
  const canOpen = folder?.available === true && !page.isGuest;
  return (
    <SessionContexts page={page} root={folder?.root ?? null} openTask={panes.openTasks}>
      <OpenPathContext value={canOpen ? panes.openPath : null}>
        <RunInTerminalContext value={canOpen ? panes.runInTerminal : null}>
          <ArtifactPaneContext value={panes.artifactPane}>{children}</ArtifactPaneContext>
        </RunInTerminalContext>
      </OpenPathContext>
    </SessionContexts>
  );
}
