import type { Area } from "../area.ts";

export interface SharingServices {
  readonly networkShare: NetworkShare;
}

/** The desktop app's own backend, offered to the person's other devices on the local network. */
export interface NetworkShare {
  /** Shares if the person wanted that before. A share that can't start never fails the backend. */
  start(): Promise<void>;
  stop(): Promise<void>;
}

export const sharing: Area = {
  build: (): SharingServices => ({
    networkShare: { start: async () => {}, stop: async () => {} },
  }),
};
