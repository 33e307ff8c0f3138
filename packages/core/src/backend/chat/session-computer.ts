/*
 * Gives the agent one computer-use interface over two kinds of backend. Off the web surface, calls
 * go to the platform's own computer; on it, a call first picks one of the person's linked devices
 * and then sends a request over that device's link. The pick is made afresh per call from the
 * folder, the last writing and the connected devices, so two calls in a row may reach different
 * computers.
 */
import { THIS_COMPUTER } from "@velmora/protocol/computer";
import type { ComputerUse } from "../../agent/tool-services.ts";
import { messageOf } from "../../message-of.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import { computerDeviceFor } from "../../workspaces/devices/computer-device.ts";
import type { ComputerPlatform } from "../backend-platform.ts";
import { deviceName } from "../clients/device-name.ts";
import type { Services } from "../services.ts";
import { hasFolder } from "./session-folder.ts";

const AVAILABLE_MS = 5000;
/** The person may be using the computer meanwhile, and the agent waits until they stop. */
const CALL_MS = 300_000;

/** The person's own computer, never the one that a server runs on. */
export function sessionComputer(services: Services): ComputerUse | null {
  const { surface, computer } = services.platform;
  // Web is tested first, so a platform computer is ignored there even if one is given.
  if (surface === "web") return linkedComputer(services);
  return computer ? thisComputer(computer) : null;
}

function thisComputer(computer: ComputerPlatform): ComputerUse {
  return {
    // A failing check counts as unavailable, whereas errors of call reach the caller.
    available: () => computer.available().catch(() => false),
    call: ({ id }, method, params) => computer.call(id, method, params),
    // An empty name falls back too, which ?? would not do.
    where: async () => ({ deviceId: THIS_COMPUTER, name: computer.name?.() || "this computer" }),
  };
}

function linkedComputer(services: Services): ComputerUse {
  const { deviceLinks, workspaces, writtenFrom } = services;

  // Returns the folder's device beside the choice, so that call can tell a person without any
  // usable computer from a folder whose computer doesn't lend itself.
  const serving = async (session: SessionRow, userId: string) => {
    const folderDevice = hasFolder(session)
      ? await workspaces.deviceOf(userId, session.workspaceId)
      : null;
    const choice = {
      folderDevice,
      lastInSession: writtenFrom.inSession(session.id),
      lastAnywhere: writtenFrom.anywhere(userId),
      devices: deviceLinks.devices(userId),
    };
    const lends = (deviceId: string) => deviceLinks.lends(userId, deviceId, "computer");
    return { deviceId: computerDeviceFor(choice, lends), folderDevice };
  };

  return {
    available: async (session) => {
      const { userId } = session;
      if (userId === null) return false;
      const request = { op: "computer", sessionId: "", method: "available", params: {} } as const;
      try {
        const { deviceId } = await serving(session, userId);
        if (deviceId === null) return false;
        // Anything but a literal true counts as no.
        return (await deviceLinks.request(userId, deviceId, request, AVAILABLE_MS)) === true;
      } catch {
        // Covers a failed folder lookup as well as a failed or late answer from the device.
        return false;
      }
    },

    call: async (session, method, params) => {
      const { id: sessionId, userId } = session;
      if (userId === null) throw new Error(NO_COMPUTER);
      const { deviceId, folderDevice } = await serving(session, userId);
      if (deviceId === null) {
        if (folderDevice === null) throw new Error(NO_COMPUTER);
        throw new Error(
          `This session runs on ${deviceName(services, userId, folderDevice)}, where its folder is, and computer use isn't on there: open the Velmora desktop app on it with computer use turned on.`,
        );
      }
      const request = { op: "computer", sessionId, method, params } as const;
      try {
        return await deviceLinks.request(userId, deviceId, request, CALL_MS);
      } catch (error) {
        // Keeps the message for the agent to read, and the link's own error as the cause.
        throw new Error(messageOf(error), { cause: error });
      }
    },

    where: async (session) => {
      const { userId } = session;
      if (userId === null) return null;
      const { deviceId } = await serving(session, userId);
      return deviceId === null ? null : { deviceId, name: deviceName(services, userId, deviceId) };
    },
  };
}

const NO_COMPUTER =
  "No computer of yours is connected: open the Velmora desktop app with computer use turned on.";
