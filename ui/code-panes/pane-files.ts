import type { BackgroundTask, SessionSummary, Todo } from "@velmora/protocol/domain";
import type { Message } from "@velmora/protocol/messages";
import type { ArtifactSummary, WorkspaceSummary } from "@velmora/protocol/workspaces";
import type { ArtifactViewState } from "./artifact-view.ts";
import type { PaneFrameInfo } from "./dock/pane-frame.tsx";
import type { OpenFilesState } from "./files/open-files.ts";
import type { SideChats } from "./side-chats/use-side-chats.ts";
import type { WorkQueue } from "./work-queue.ts";

export interface TerminalWork {
  readonly commands: WorkQueue<string>;
  readonly folders: WorkQueue<string>;
}

/** What a Code session's page hands to each of its panes. */
export interface PaneContentProps {
  readonly frame: PaneFrameInfo;
  readonly sessionId: string;
  readonly session: SessionSummary | null;
  readonly folder: WorkspaceSummary | undefined;
  readonly isGuest: boolean;
  readonly busy: boolean;
  readonly messages: readonly Message[];
  readonly todos: readonly Todo[];
  readonly tasks: readonly BackgroundTask[];
  /** The task that the Background tasks pane shows, in place of all. */
  readonly shownTask: string | null;
  readonly showTask: (taskId: string | null) => void;
  readonly artifacts: Readonly<Record<string, ArtifactSummary>>;
  readonly files: OpenFilesState;
  readonly onFiles: (files: OpenFilesState) => void;
  /** What waits for the Terminal pane. */
  readonly terminalWork: TerminalWork;
  /** The addresses that wait for the Browser pane. */
  readonly browserPages: WorkQueue<string>;
  /** Shows a file of the folder in the Browser pane; null where that can't be. */
  readonly openInBrowser: ((path: string) => void) | null;
  /** Opens a shell in a folder. */
  readonly openTerminal: (dir: string) => void;
  readonly artifactView: ArtifactViewState;
  readonly onArtifactView: (change: Partial<ArtifactViewState>) => void;
  readonly sideChats: SideChats;
  /** Names a path in the message box. */
  readonly mention: (path: string) => void;
}
