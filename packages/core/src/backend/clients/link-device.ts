import { type DeviceInfo, isExtensionPlatform } from "@velmora/protocol/device-link";
import type { AttachedDevice, DeviceSocket } from "../../workspaces/device-socket.ts";
import type { Services } from "../services.ts";

/** Takes what a person's device lends to this server; null when its sign-in doesn't allow it. */
export function linkDevice(
  { accounts, devices, deviceLinks }: Services,
  socket: DeviceSocket,
  token: string,
  device: DeviceInfo,
): AttachedDevice | null {
  const signIn = accounts.authenticate(token);
  if (!signIn || signIn.user.mustChangePassword) return null;
  const isExtension = signIn.clientKind === "extension";
  if (isExtension !== isExtensionPlatform(device.platform)) return null;
  const { user, sessionId } = signIn;
  // The extension's sign-in ends when the person removes the device; a desktop app's is its own.
  devices.register(user.id, device, isExtension ? sessionId : null);
  return deviceLinks.attach(user.id, device.id, socket, {
    signInId: sessionId,
    ...(isExtension && { only: ["browser"] }),
  });
}
