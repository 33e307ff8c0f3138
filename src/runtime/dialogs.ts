import type { AppWindow } from "./app-window.ts";

export interface FolderQuestion {
  readonly title: string;
  readonly canCreate?: boolean;
}

export interface FileQuestion {
  readonly title: string;
  readonly startIn?: string;
  readonly showHidden?: boolean;
}

/** The system's dialogs. Those that ask answer null when the person cancels. */
export interface Dialogs {
  pickFolder(parent: AppWindow, question: FolderQuestion): Promise<string | null>;
  pickFile(parent: AppWindow, question: FileQuestion): Promise<string | null>;
  /** Where to write a file; it proposes the path. */
  pickTarget(parent: AppWindow, proposed: string): Promise<string | null>;
  /** Settles when the person has read it. */
  showError(title: string, message: string): Promise<void>;
}
