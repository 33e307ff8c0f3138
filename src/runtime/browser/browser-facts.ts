/*
 * Asks a running browser for the machine's graphics devices and displays, and reshapes its answers
 * into the app's own types. Nothing is kept, so each call asks anew, and a refused command rejects
 * the returned promise.
 */
import type { Display } from "../displays.ts";
import type { GraphicsDevice } from "../graphics-devices.ts";
import type { DevtoolsSession } from "./devtools.ts";

/** The first one draws the pages. */
export async function graphicsDevices(browser: DevtoolsSession): Promise<GraphicsDevice[]> {
  // This command belongs to the browser as a whole, so it goes to that session and not to a
  // page's.
  const { gpu } = await browser.send("SystemInfo.getInfo");
  return gpu.devices.map((device, place) => ({
    vendorId: device.vendorId,
    deviceId: device.deviceId,
    vendorName: device.vendorString,
    deviceName: device.deviceString,
    driverVersion: device.driverVersion,
    isActive: place === 0,
  }));
}

/** The displays, as any page of the browser knows them. */
export async function displays(page: DevtoolsSession): Promise<Display[]> {
  const { screenInfos } = await page.send("Emulation.getScreenInfos");
  return screenInfos.map((screen) => ({
    id: screen.id,
    name: screen.label,
    bounds: { x: screen.left, y: screen.top, width: screen.width, height: screen.height },
    scale: screen.devicePixelRatio,
    isPrimary: screen.isPrimary,
  }));
}
