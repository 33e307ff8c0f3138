/** When a search finds certain rows. What isn't known yet counts as absent. */
import { isLocalMode } from "../../client/auth-flags.ts";
import { dictationEnabledCached } from "../../client/dictation-queries.ts";
import { desktopBridge, isMac } from "../../client/platform.ts";

export const dictationIsKnown = () => dictationEnabledCached() !== null;
export const dictationIsOn = () => dictationEnabledCached() === true;

export const isOnServer = () => !isLocalMode();

export const isDesktopApp = () => Boolean(desktopBridge);
export const canChooseConnection = () => Boolean(desktopBridge?.connection);
export const canShareOnNetwork = () => isLocalMode() && canChooseConnection();

export const hasComputerUse = () => Boolean(desktopBridge?.computer);
export const hasComputerUseOnMac = () => hasComputerUse() && isMac;
export const hasBrowserExtension = () => Boolean(desktopBridge?.browserExtension);
/** Only macOS has speech recognition of its own. */
export const hasOwnSpeech = () => Boolean(desktopBridge?.speech) && isMac;

/** For rows that only lend their page a name. */
export const never = () => false;
