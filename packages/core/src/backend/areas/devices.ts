import { DeviceLinks } from "../../workspaces/devices/device-links.ts";
import type { Area } from "../area.ts";
import { WrittenFrom } from "../clients/written-from.ts";
import type { Services } from "../services.ts";

export interface DeviceServices {
  readonly deviceLinks: DeviceLinks;
  readonly deviceHomes: DeviceHomes;
  readonly writtenFrom: WrittenFrom;
}

/** What people keep for agents in the home folders of their devices, as it was last read. */
export interface DeviceHomes {
  /** Has it read anew: of one device, or of all that the person has. */
  forget(userId: string, deviceId?: string): void;
}

export const devices: Area = {
  wire,
  build: (services): DeviceServices => ({
    deviceLinks: new DeviceLinks(),
    deviceHomes: { forget: () => {} },
    writtenFrom: new WrittenFrom(services),
  }),
};

function wire({ deviceLinks, deviceHomes, broadcasts }: Services): void {
  deviceLinks.onHomeChanged((userId, deviceId) => {
    deviceHomes.forget(userId, deviceId);
    broadcasts.emitToUser(userId, "extensions.changed", {});
  });
}
