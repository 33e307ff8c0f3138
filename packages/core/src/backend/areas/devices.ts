/*
 * Builds the links to people's computers and what depends on them, the home folders there among
 * it. Everything shares one DeviceLinks, whose report of a changed home is passed on to the user's
 * clients.
 */
import { DeviceHomes } from "../../extensions/device-homes.ts";
import { DeviceLinks } from "../../workspaces/devices/device-links.ts";
import type { Area } from "../area.ts";
import { deviceName } from "../clients/device-name.ts";
import { WrittenFrom } from "../clients/written-from.ts";
import type { Services } from "../services.ts";

export interface DeviceServices {
  readonly deviceLinks: DeviceLinks;
  readonly deviceHomes: DeviceHomes;
  readonly writtenFrom: WrittenFrom;
}

export const devices: Area = {
  wire,
  build,
};

function build(services: Services): DeviceServices {
  const deviceLinks = new DeviceLinks();
  return {
    deviceLinks,
    deviceHomes: new DeviceHomes({
      links: deviceLinks,
      deviceName: (userId, deviceId) => deviceName(services, userId, deviceId),
    }),
    writtenFrom: new WrittenFrom(services),
  };
}

function wire({ deviceLinks, deviceHomes, broadcasts }: Services): void {
  deviceLinks.onHomeChanged((userId, deviceId) => {
    // Forgets before telling, so that a client that asks again on the event is not answered with
    // the old home.
    deviceHomes.forget(userId, deviceId);
    broadcasts.emitToUser(userId, "extensions.changed", {});
  });
}
