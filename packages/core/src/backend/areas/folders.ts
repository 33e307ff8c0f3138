import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import type { CheckpointFolder } from "../../checkpoints/checkpoints.ts";
import { WorkspaceError } from "../../workspaces/workspace-error.ts";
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
  /** Whether the device is there now and its person lets the server use this of it. */
  lends(userId: string, deviceId: string, service: string): boolean;
  close(): void;
}

/** The folders that people work in. What can't be opened or made fails with a `WorkspaceError`. */
export interface Workspaces {
  list(userId: string): Promise<WorkspaceSummary[]>;
  open(userId: string, id: string): Promise<CheckpointFolder>;
  /** Makes an empty folder for one conversation: here, on a lent device or on an SSH host. */
  addScratch(
    userId: string,
    place: { readonly sshHost?: string | undefined; readonly deviceId?: string | undefined },
  ): Promise<WorkspaceSummary>;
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
    deviceLinks: {
      onDevicesChanged: () => {},
      closeSignedOut: () => {},
      lends: () => false,
      close: () => {},
    },
    workspaces: {
      list: async () => [],
      open: async () => {
        throw new WorkspaceError("This workspace no longer exists.");
      },
      addScratch: async () => {
        throw new WorkspaceError(
          "Sessions without a folder need the desktop app running on this computer.",
        );
      },
      forgetScratch: async () => false,
      dispose: async () => {},
    },
    terminals: { detach: () => {}, close: async () => {} },
  }),
};
