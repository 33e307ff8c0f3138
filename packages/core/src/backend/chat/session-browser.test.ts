/*
 * Checks which browser a session's calls go to. On a server, devices with different greetings are
 * attached one after another, and the order of the steps matters: each later expectation builds on
 * what was used, chosen or written from before it. On a desktop there is a single browser or none,
 * and nothing to choose from.
 */
import { randomUUID } from "node:crypto";
import type { DeviceHello } from "@velmora/protocol/device-link";
import { expect, test } from "vitest";
import { trialDevice } from "../../workspaces/devices/trial-device.ts";
import { sessionBrowser } from "./session-browser.ts";
import { trialSessions } from "./trial-sessions.ts";

test("a session works in one of the person’s browsers, until they name another", async () => {
  const { services, userId, session, connect } = await trialSessions({ surface: "web" });
  const browser = sessionBrowser(services);
  if (!browser?.browsers) throw new Error("On a server, people may have several browsers.");
  const { call, browsers } = browser;
  const add = (id: string, name: string, hello: Partial<DeviceHello>) => {
    services.devices.register(userId, { id, name, platform: "linux" });
    // The answer starts with the device's name, which shows which browser a call reached.
    return trialDevice((socket) => services.deviceLinks.attach(userId, id, socket), {
      hello: { services: ["browser"], ...hello },
      answers: { browser: ({ method, params }) => [name, method, params] },
    });
  };
  const extension = { browser: "chrome", remote: true } as const;
  const [installed, other, tower] = [randomUUID(), randomUUID(), randomUUID()];

  const chat = await session();
  await expect(call(chat.id, "tabs.list", {})).rejects.toThrow("No browser of yours is connected");
  await expect(browsers.choose(chat.id, "x")).rejects.toThrow(
    "None of the person’s browsers is connected.",
  );

  add("a", "Chrome at home", { extension: { ...extension, installId: installed } });
  // Reports the same install as `Chrome at home`, so this is one browser reachable in two ways,
  // and the list below shows the direct one only.
  add("b", "Tower", { browserInstalls: [installed] });
  add("c", "Laptop", {});
  // Not remote, so it stays off the list until the person writes from `tower`, the device that
  // hosts it.
  const kept = { ...extension, installId: other, remote: false, hostDeviceId: tower };
  add("d", "Firefox", { extension: kept });
  await services.deviceLinks.ready(userId, "d");
  expect(await browsers.list(chat.id)).toEqual([
    { name: "Chrome at home", via: "signed in directly", current: true, own: false },
    { name: "Browser on Laptop", via: "through the desktop app", current: false, own: false },
  ]);

  // Asking how a browser is doesn't make it the session's.
  expect(await call(chat.id, "status", {})).toEqual(["Chrome at home", "status", {}]);
  // The person now writes from the computer that hosts Firefox, which puts that browser ahead of
  // `Chrome at home`.
  await services.writtenFrom.heard(chat.id, connect(tower));
  expect(await call(chat.id, "status", {})).toEqual(["Firefox", "status", {}]);
  // The name is trimmed, compared without regard to case, and may be just a part of the full one.
  expect(await browsers.choose(chat.id, " laptop")).toEqual({
    name: "Browser on Laptop",
    changed: true,
  });
  expect(await browsers.choose(chat.id, "browser on laptop")).toMatchObject({ changed: false });
  // Unlike `status`, this call counts as use, which the new session below relies on.
  expect(await call(chat.id, "tabs.list", { a: 1 })).toEqual(["Laptop", "tabs.list", { a: 1 }]);
  await expect(browsers.choose(chat.id, 'Ed"ge')).rejects.toThrow(
    'No browser called "Ed\\"ge" is online. Online: "Chrome at home", "Browser on Laptop", "Firefox".',
  );

  const next = await session();
  // This session has neither a choice nor a use of its own, so it starts with the browser that the
  // person used last in any session.
  expect(await call(next.id, "status", {})).toEqual(["Laptop", "status", {}]);
});

test("on a desktop there is the one that the app is connected to", async () => {
  const calls = { call: async (...call: unknown[]) => call };
  const browser = sessionBrowser((await trialSessions({ browser: calls })).services);
  expect(await browser?.call("s1", "status", {})).toEqual(["status", {}]);
  expect(browser?.browsers).toBeUndefined();
  expect(sessionBrowser((await trialSessions()).services)).toBeNull();
});
