/*
 * Finds the device among the person's own, and says "your computer" where the id isn't listed.
 */
import type { Services } from "../services.ts";

/** What the person calls the device. */
export function deviceName(
  { devices }: Pick<Services, "devices">,
  userId: string,
  deviceId: string,
): string {
  const known = devices.list(userId, null, () => true).find(({ id }) => id === deviceId);
  return known?.name ?? "your computer";
}
