/*
 * Checks which computer a session's computer-use calls reach, and what is said when none can be
 * reached. On the web surface, trial devices record the requests they answer while the test
 * changes where the person last wrote and which device holds the folder. Off the web surface,
 * calls go to the platform's own computer, and without one there is no computer use.
 */
import type { DeviceHello } from "@velmora/protocol/device-link";
import { expect, test } from "vitest";
import { DeviceLinkError } from "../../workspaces/device-link-error.ts";
import { trialDevice } from "../../workspaces/devices/trial-device.ts";
import { sessionComputer } from "./session-computer.ts";
import { trialSessions } from "./trial-sessions.ts";

test("on a server, the computer is that of the folder, or else where the person writes", async () => {
  const { services, userId, session, connect } = await trialSessions({ surface: "web" });
  const computer = sessionComputer(services);
  if (!computer) throw new Error("A server reaches people’s computers.");
  const asked: unknown[] = [];
  const add = (id: string, hello: Partial<DeviceHello> = {}) => {
    services.devices.register(userId, { id, name: `Ada’s ${id}`, platform: "linux" });
    return trialDevice((socket) => services.deviceLinks.attach(userId, id, socket), {
      hello,
      answers: {
        // Availability probes and the refused method return before the push, so the recorded list
        // shows exactly which device got the real call.
        computer: ({ sessionId, method, params }) => {
          if (method === "available") return true;
          if (method === "no") throw new DeviceLinkError("refused", "Computer use is off.");
          asked.push([id, sessionId, method, params]);
          return { ok: id };
        },
      },
    });
  };

  const chat = await session();
  expect([await computer.available(chat), await computer.where(chat)]).toEqual([false, null]);
  await expect(computer.call(chat, "screenshot", {})).rejects.toThrow(
    "No computer of yours is connected: open the Velmora desktop app with computer use turned on.",
  );

  add("tower");
  add("laptop");
  // The phone offers just the runner service: it is linked, yet cannot be picked for computer use.
  add("phone", { services: ["runner"] });
  await services.deviceLinks.ready(userId, "phone");
  expect(await computer.where(chat)).toEqual({ deviceId: "tower", name: "Ada’s tower" });
  // Writing from the laptop moves the choice there from the tower, which was picked while nobody
  // had written.
  await services.writtenFrom.heard(chat.id, connect("laptop"));
  expect(await computer.available(chat)).toBe(true);
  expect(await computer.call(chat, "screenshot", { size: 1 })).toEqual({ ok: "laptop" });
  expect(asked).toEqual([["laptop", chat.id, "screenshot", { size: 1 }]]);
  await expect(computer.call(chat, "no", {})).rejects.toEqual(new Error("Computer use is off."));
  // What was written here counts for the person's other sessions too.
  expect(await computer.where(await session())).toMatchObject({ deviceId: "laptop" });

  const inFolder = await session({ workspaceId: "project" });
  // The laptop still lends its computer and was written from last, but a folder on the phone rules
  // out falling back to it.
  services.workspaces.deviceOf = async () => "phone";
  expect(await computer.available(inFolder)).toBe(false);
  await expect(computer.call(inFolder, "screenshot", {})).rejects.toThrow(
    "This session runs on Ada’s phone, where its folder is, and computer use isn't on there",
  );
});

test("on a desktop it is this computer", async () => {
  const { services, session } = await trialSessions({
    computer: {
      available: async () => true,
      call: async (...call) => call,
      onEvent: () => () => {},
    },
  });
  const chat = await session();
  const computer = sessionComputer(services);
  // The stub returns its own arguments, which shows that the session is cut down to its id and the
  // rest passes unchanged.
  expect(await computer?.call(chat, "apps.list", { query: "a" })).toEqual([
    chat.id,
    "apps.list",
    { query: "a" },
  ]);
  expect(await computer?.where(chat)).toEqual({ deviceId: "local", name: "this computer" });
  expect(sessionComputer((await trialSessions()).services)).toBeNull();
});
