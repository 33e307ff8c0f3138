import type { Part } from "@velmora/protocol/messages";

/** What a page's message box lets others do with its text. */
export interface ComposerHandle {
  /** On a new line after what stands there. */
  append(text: string): void;
  setText(text: string): void;
  /** Names a file or folder, as "@" and a choice from the list do. */
  mention(path: string): void;
  focus(): void;
}

/** What of the box's files and quotes the sending needs. */
export interface ComposerTray {
  readonly parts: readonly Part[];
  clear(): void;
  restore(parts: readonly Part[]): void;
}
