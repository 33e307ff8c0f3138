import type { Mode, PermissionMode } from "@velmora/protocol/settings";
import type { FolderName } from "./folders.ts";
import type { Scene } from "./scene.ts";

/** One that people had, or are in the middle of. */
export interface Conversation {
  /** Empty for the title that the model gives it. */
  readonly title: string;
  readonly mode: Mode;
  readonly scenes: readonly Scene[];
  /** What its sub-agents do, by what they are asked. */
  readonly agents?: readonly Scene[];
  /** How many days ago it ended. */
  readonly age?: number;
  readonly pinned?: true;
  readonly archived?: true;
  readonly unread?: true;
  readonly folder?: FolderName;
  readonly project?: string;
  readonly group?: string;
  readonly permissionMode?: PermissionMode;
  /** Goes with the first message. */
  readonly picture?: { readonly name: string; readonly svg: string };
  /** Where the last turn stands: it waits for the person, or goes on for ever. */
  readonly now?: "waiting" | "running";
}
