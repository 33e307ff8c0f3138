import type { DeviceRefusal } from "@velmora/protocol/device-link";

/** Why this computer doesn't do what the server asks. The message is a sentence for the person. */
export class Refusal extends Error {
  override readonly name = "Refusal";
  readonly code: DeviceRefusal;

  constructor(code: DeviceRefusal, message: string) {
    super(message);
    this.code = code;
  }
}

/** Where the app can run runners and nothing else. */
export const lendsNothing = (deviceName: string): string =>
  `${deviceName}'s desktop app doesn't lend that.`;
