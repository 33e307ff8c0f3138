import type { Area } from "../area.ts";
import type { Connection } from "../connection.ts";

export interface FolderServices {
  readonly deviceLinks: DeviceLinks;
  readonly terminals: Terminals;
}

/** The computers that people's desktop apps lend to a server. */
export interface DeviceLinks {
  /** Closes the links that were made with a sign-in which has ended. */
  closeSignedOut(isEnded: (signInId: string, userId: string) => boolean): void;
  close(): void;
}

export interface Terminals {
  /** The connection has closed: nobody sees its terminals any more. */
  detach(connection: Connection): void;
  close(): Promise<void>;
}

export const folders: Area = {
  build: () => ({
    deviceLinks: { closeSignedOut: () => {}, close: () => {} },
    terminals: { detach: () => {}, close: async () => {} },
  }),
};
