/*
 * Stands in as the controller where computer use is absent. Calls that would change settings,
 * grant control or work the screen reject with one reason, which the status also gives; the others
 * succeed with an empty, false or void result.
 */
import { ComputerSettings } from "@velmora/protocol/computer";
import type { ComputerController } from "./channels/computer-channels.ts";

const REASON = "Computer use isn’t part of this copy.";

/** Where nothing can see or work the screen. */
export function noComputerUse(platform: NodeJS.Platform): ComputerController {
  // Parsing an empty object fills in the schema's defaults, so the status still carries complete
  // settings.
  const settings = ComputerSettings.parse({});
  // Being async, it rejects instead of throwing at the call, as callers of a promise expect.
  const refuse = async () => {
    throw new Error(REASON);
  };
  return {
    status: async () => ({
      available: false,
      unavailableReason: REASON,
      platform: platform === "darwin" || platform === "win32" ? platform : "linux",
      permissions: { accessibility: false, screenRecording: false },
      background: false,
      settings,
      control: null,
    }),
    settings: refuse,
    installed: async () => [],
    grant: refuse,
    allowControl: refuse,
    // Succeeds, since there is nothing to stop; callers need no special case.
    stop: async () => {},
    requestPermission: async () => {},
    available: async () => false,
    handle: refuse,
    dispose: async () => {},
  };
}
