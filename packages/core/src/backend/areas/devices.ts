import type { DeviceLending } from "@velmora/protocol/device-lending";
import type { DeviceRequest } from "@velmora/protocol/device-request";
import { DeviceLinkError } from "../../workspaces/device-link-error.ts";
import type { AttachedDevice, DeviceSocket } from "../../workspaces/device-socket.ts";
import type { Area } from "../area.ts";
import type { Services } from "../services.ts";

export interface DeviceServices {
  readonly deviceLinks: DeviceLinks;
  readonly deviceHomes: DeviceHomes;
}

/** The computers that people's desktop apps lend to a server. */
export interface DeviceLinks {
  /** Calls back with the account whose devices came, went or changed what they lend. */
  onDevicesChanged(listener: (userId: string) => void): () => void;
  /** What a device's home folder holds for agents has changed. */
  onHomeChanged(listener: (userId: string, deviceId: string) => void): () => void;
  /** Takes a device's connection, in place of an older one. */
  attach(
    userId: string,
    deviceId: string,
    socket: DeviceSocket,
    /** `only`: the services that count, whatever else the device lends. */
    options: { readonly signInId: string; readonly only?: readonly string[] | undefined },
  ): AttachedDevice;
  /** The person's devices that are connected now, the longest connected first. */
  devices(userId: string): readonly string[];
  /** What the device does for this server now; null while it isn't connected. */
  info(userId: string, deviceId: string): LinkedDevice | null;
  /** Asks the device for something; fails with a `DeviceLinkError`. */
  request(userId: string, deviceId: string, request: DeviceRequest): Promise<unknown>;
  disconnect(userId: string, deviceId: string): void;
  /** Whether it lends the address that the person gave the provider of this id. */
  lendsAddress(userId: string, deviceId: string, providerId: string): boolean;
  /** Sends requests from that device, to the address that it lends. */
  fetchFrom(userId: string, deviceId: string, providerId: string): typeof fetch;
  /** Closes the links that were made with a sign-in which has ended. */
  closeSignedOut(isEnded: (signInId: string, userId: string) => boolean): void;
  /** Whether the device is there now and its person lets the server use this of it. */
  lends(userId: string, deviceId: string, service: string): boolean;
  close(): void;
}

export interface LinkedDevice {
  readonly services: readonly string[];
  readonly lending: DeviceLending;
}

/** What people keep for agents in the home folders of their devices, as it was last read. */
export interface DeviceHomes {
  /** Has it read anew: of one device, or of all that the person has. */
  forget(userId: string, deviceId?: string): void;
}

export const devices: Area = {
  wire,
  build: (): DeviceServices => ({
    deviceHomes: { forget: () => {} },
    deviceLinks: {
      onDevicesChanged: () => () => {},
      onHomeChanged: () => () => {},
      attach: (_userId, _deviceId, socket) => {
        socket.close();
        return { receive: () => {}, closed: () => {} };
      },
      devices: () => [],
      info: () => null,
      request: async () => {
        throw new DeviceLinkError("offline", "The device is not connected.");
      },
      disconnect: () => {},
      closeSignedOut: () => {},
      lends: () => false,
      lendsAddress: () => false,
      fetchFrom: () => async () => {
        throw new Error("That computer isn’t connected.");
      },
      close: () => {},
    },
  }),
};

function wire({ deviceLinks, deviceHomes, broadcasts }: Services): void {
  deviceLinks.onHomeChanged((userId, deviceId) => {
    deviceHomes.forget(userId, deviceId);
    broadcasts.emitToUser(userId, "extensions.changed", {});
  });
}
