import type { Services } from "../services.ts";

const LOOK_EVERY_MS = 100;
const LOOKS = 30;

/** Waits until one of the person's computers lends the address with this id, or for three seconds. */
export async function lentSoon(
  { deviceLinks }: Services,
  userId: string,
  id: string,
): Promise<void> {
  const isLent = () =>
    deviceLinks.devices(userId).some((device) => deviceLinks.lendsAddress(userId, device, id));
  for (let look = 0; look < LOOKS && !isLent(); look++) {
    await new Promise((resolve) => setTimeout(resolve, LOOK_EVERY_MS));
  }
}
