import { SHORTCUTS, type Shortcut } from "@velmora/protocol/shortcuts";
import { isLocalMode } from "../../client/auth-flags.ts";

/** Keys of the message box that always work the same, so that typing keeps working. */
export const FIXED_MESSAGE_BOX_KEYS = [
  { label: "Send", keys: ["Enter"] },
  { label: "New line", keys: ["Shift", "Enter"] },
  { label: "Stop while it works (empty box)", keys: ["Esc"] },
  { label: "Commands and skills", keys: ["/"] },
  { label: "Mention a file (Code)", keys: ["@"] },
  { label: "Switch permission mode (Code)", keys: ["Shift", "Tab"] },
] as const;

/** Only the app on its own computer can be locked. */
export const listedShortcuts = (group: Shortcut["group"]) =>
  SHORTCUTS.filter(
    (shortcut) => shortcut.group === group && (shortcut.id !== "lock" || isLocalMode()),
  );
