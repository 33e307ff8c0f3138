import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { createContext, useContext } from "react";

/** What the rows of the Files pane can do. */
export interface FilesActions {
  readonly folder: WorkspaceSummary;
  readonly active: string | null;
  readonly open: (path: string, line?: number) => void;
  /** Names a file or folder in the message box. */
  readonly attach: (path: string) => void;
  readonly openInBrowser: ((path: string) => void) | null;
  readonly openTerminal: (dir: string) => void;
}

export const FilesContext = createContext<FilesActions | null>(null);

export function useFiles(): FilesActions {
  const actions = useContext(FilesContext);
  if (!actions) throw new Error("This belongs into the Files pane.");
  return actions;
}
