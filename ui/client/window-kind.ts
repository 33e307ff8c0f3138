/** What kind of window this is, by the address that it was opened with. */
import { desktopBridge, isMac } from "./platform.ts";

/** Marks the address of a window that shows one session only. */
export const soloParam = "solo=1";

const hash = globalThis.location?.hash ?? "";

export const isSoloHash = (text: string) => /[?&]solo=1(&|$)/.test(text);

export const isSoloWindow = isSoloHash(hash);
/** The pop-out picture of a session that uses the computer. */
export const isLiveViewWindow = isSoloWindow && hash.startsWith("#/live/");
/** The page leaves room for the window's own buttons. */
export const isMacDesktop = Boolean(desktopBridge) && isMac;
