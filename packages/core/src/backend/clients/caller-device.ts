import type { DeviceService } from "@velmora/protocol/device-lending";
import { me } from "../handler-checks.ts";
import type { CallContext } from "../handler-family.ts";
import type { Services } from "../services.ts";

/** The computer that the caller sits at, where it lends a server this of it. */
export function callerDevice(
  { platform, deviceLinks }: Services,
  context: CallContext,
  service: DeviceService,
): string | undefined {
  const { deviceId } = context.connection;
  if (platform.surface === "desktop" || deviceId === null) return undefined;
  return deviceLinks.lends(me(context).id, deviceId, service) ? deviceId : undefined;
}
