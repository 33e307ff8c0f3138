import { shareAddresses, shareName } from "../../network/share-addresses.ts";
import type { ShareListener } from "../../network/share-listener.ts";
import { startShareServer } from "../../network/share-server.ts";
import type { Area } from "../area.ts";
import type { Logger } from "../backend-platform.ts";
import { networkHandlers } from "../handlers/network.ts";
import { NetworkSharing } from "../network/network-sharing.ts";

export interface SharingServices {
  readonly networkServer: NetworkServer;
  readonly networkShare: NetworkSharing;
}

/** Serves the backend to browsers, phones and other computers on the local network. */
export interface NetworkServer {
  /** Fails with a `ShareError` where the port can't be had. */
  start(
    listener: ShareListener,
    options: { readonly port: number; readonly uiDir: string | null; readonly logger: Logger },
  ): Promise<{ close(): Promise<void> }>;
  /** What other devices open, the most useful first. */
  addresses(port: number): string[];
}

export const sharing: Area = {
  handlers: [networkHandlers],
  build: (services): SharingServices => ({
    networkServer: {
      start: (listener, options) => startShareServer(listener, { ...options, name: shareName() }),
      addresses: (port) => shareAddresses(port),
    },
    networkShare: new NetworkSharing(services),
  }),
};
