import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import type { Area } from "../area.ts";
import type { Connection } from "../connection.ts";

export interface FolderServices {
  readonly deviceLinks: DeviceLinks;
  readonly workspaces: Workspaces;
  readonly terminals: Terminals;
}

/** The computers that people's desktop apps lend to a server. */
export interface DeviceLinks {
  /** Calls back with the account whose devices came, went or changed what they lend. */
  onDevicesChanged(listener: (userId: string) => void): void;
  /** Closes the links that were made with a sign-in which has ended. */
  closeSignedOut(isEnded: (signInId: string, userId: string) => boolean): void;
  close(): void;
}

/** The folders that people work in. */
export interface Workspaces {
  list(userId: string): Promise<WorkspaceSummary[]>;
  /** Forgets those of the scratch folders that nothing uses any more; tells whether there were any. */
  forgetScratch(userId: string, ids: readonly string[]): Promise<boolean>;
  dispose(): Promise<void>;
}

export interface Terminals {
  /** The connection has closed: nobody sees its terminals any more. */
  detach(connection: Connection): void;
  close(): Promise<void>;
}

export const folders: Area = {
  build: (): FolderServices => ({
    deviceLinks: { onDevicesChanged: () => {}, closeSignedOut: () => {}, close: () => {} },
    workspaces: { list: async () => [], forgetScratch: async () => false, dispose: async () => {} },
    terminals: { detach: () => {}, close: async () => {} },
  }),
};
