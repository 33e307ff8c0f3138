/*
 * Checks which sign-ins may lend which kind of device, and what linkDevice then registers and
 * attaches. The services are trial ones, except that attach is replaced to note its arguments and
 * return a fixed object; link() starts a sign-in of the given kind and links a new device with it.
 */
import { randomUUID } from "node:crypto";
import type { ClientKind } from "@velmora/protocol/accounts";
import { expect, onTestFinished, test } from "vitest";
import { trialServices } from "../trial-services.ts";
import { linkDevice } from "./link-device.ts";

test("a device lends itself with the kind of sign-in that it has, and an extension its browser", async () => {
  const { services, signUp, connect, end } = await trialServices({ surface: "web" });
  onTestFinished(end);
  const { user } = connect({ token: await signUp("ada") }).connection.auth ?? {};
  const userId = user?.id ?? "";
  const links: unknown[] = [];
  const attached = { receive: () => {}, closed: () => {} };
  const deviceLinks = Object.assign(services.deviceLinks, {
    attach: (...[id, deviceId, , options]: Parameters<typeof services.deviceLinks.attach>) => {
      links.push([id, deviceId, options]);
      return attached;
    },
  });
  const link = (clientKind: ClientKind, platform: string) => {
    const { token } = services.accounts.startSession(userId, { clientKind });
    const signInId = services.accounts.authenticate(token)?.sessionId;
    const device = { id: randomUUID(), name: "Laptop", platform };
    const socket = { send: () => {}, close: () => {}, receivedBytes: () => 0 };
    const linked = linkDevice({ ...services, deviceLinks }, socket, token, device);
    return { linked, signInId, id: device.id };
  };

  // The kind of sign-in and the platform have to match, in both directions.
  expect(link("extension", "linux").linked).toBeNull();
  expect(link("desktop", "chrome-extension").linked).toBeNull();
  // A refusal comes before register, so no device is left behind.
  expect(services.devices.list(userId, null, () => true)).toEqual([]);

  const desktop = link("desktop", "linux");
  const extension = link("extension", "firefox-extension");
  expect([desktop.linked, extension.linked]).toEqual([attached, attached]);
  expect(links).toEqual([
    [userId, desktop.id, { signInId: desktop.signInId }],
    [userId, extension.id, { signInId: extension.signInId, only: ["browser"] }],
  ]);
  // Only the extension's device is stored with its sign-in; the desktop's is registered with null.
  expect(services.devices.remove(userId, desktop.id).signInId).toBeNull();
  expect(services.devices.remove(userId, extension.id).signInId).toBe(extension.signInId);
});
