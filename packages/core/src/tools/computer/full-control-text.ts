/*
 * Writes the instructions that the model gets in Full control, fitted to the computer's platform
 * and to the apps that the person has denied. Both come from the access state, and the tables
 * below supply the shortcuts and the extra warnings.
 */
import type { AccessState } from "./computer.ts";

const KEYS = {
  darwin: { switching: "cmd+tab, cmd+space", address: "cmd+L" },
  win32: { switching: "alt+tab, the Windows key", address: "ctrl+L" },
  linux: { switching: "alt+tab", address: "ctrl+L" },
} as const;

/**
 * Each note that isn't empty starts with a space, because it is joined directly to the end of a
 * sentence.
 */
const SYSTEM_NOTES = {
  darwin: "",
  win32: " Shortcuts use ctrl on Windows.",
  linux:
    " Shortcuts use ctrl on Linux. This computer can't tell when a field is a password field: never type a password, a passphrase or a code into anything, and leave every prompt that asks for one to the person.",
} as const;

/** What the model may do, and how it begins, while the person gives it the whole screen. */
export function fullControlText({
  denied,
  platform,
}: Pick<AccessState, "denied" | "platform">): string {
  const { switching, address } = KEYS[platform];
  // With Vault denied this adds " and the person's denied apps (Vault)" before the full stop; with
  // nobody denied the sentence simply ends earlier.
  const deniedApps =
    denied.length > 0 ? ` and the person's denied apps (${denied.join(", ")})` : "";
  return [
    `Full control is on: you may use any app on this computer as the person sees the screen, except Velmora itself, parts of the system${deniedApps}.`,
    `You take over the mouse and keyboard when you act. Start from the screen as it is: Velmora is likely in front, so bring the app you need forward with OpenApp or the keyboard (${switching}), then take a Screenshot. For a web service open its app, or go straight to its address in the browser (${address}).${SYSTEM_NOTES[platform]}`,
  ].join("\n\n");
}
