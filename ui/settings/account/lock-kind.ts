import type { ScreenLockKind } from "@velmora/protocol/accounts";

/** As it stands within a sentence. */
export const lockKindInText = (kind: ScreenLockKind) => (kind === "pin" ? "PIN" : "password");
