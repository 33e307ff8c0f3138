import type { SystemPreferences } from "./system-preferences.ts";

/**
 * What holds where the system tells a program that runs from its sources nothing: nobody can be asked
 * for a fingerprint, and the browser asks for the microphone itself.
 */
export const unaskedPreferences: SystemPreferences = {
  userDefault: async () => undefined,
  microphone: async () => "unknown",
  askForMicrophone: async () => true,
  canAskForTouchId: async () => false,
  askForTouchId: async () => {
    throw new Error("This computer can’t ask for a fingerprint.");
  },
  askForAccessibility: async () => {},
};
