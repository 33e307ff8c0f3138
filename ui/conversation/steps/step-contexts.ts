/** What a page hands to the steps of its transcript. */
import type { BackgroundTask } from "@velmora/protocol/domain";
import { createContext, useContext } from "react";
import type { TranscriptView } from "../transcript-view.ts";
import { TranscriptViewContext } from "../transcript-view.ts";
import type { FolderRoot } from "./file-paths.ts";

/** The root path of the conversation's folder: paths are shown relative to it. */
export const WorkspaceRootContext = createContext<FolderRoot>(null);

/** Whether edits and commands start open. */
export const StepsOpenContext = createContext(true);

/** The conversation whose transcript is shown. */
export const SessionIdContext = createContext<string | null>(null);

/** The call that waits for the person's approval. */
export const PendingApprovalCallContext = createContext<string | null>(null);

/** Inputs that models are still writing, by the step's key. */
export const StreamingToolInputContext = createContext<Readonly<Record<string, string>>>({});

export interface BackgroundTasks {
  readonly tasks: readonly BackgroundTask[];
  /** Shows a task in the Tasks pane; absent where the page has none. */
  readonly open?: ((taskId: string) => void) | undefined;
}
export const BackgroundTasksContext = createContext<BackgroundTasks | null>(null);

/** Everything starts open for people who want to see it all. */
export function useVerboseOr(open: boolean): boolean {
  const view: TranscriptView = useContext(TranscriptViewContext);
  return view === "verbose" || open;
}
