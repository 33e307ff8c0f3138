import { APP } from "@velmora/protocol/app";

/** By this name the desktop app's windows stand in people's lists of sign-ins. */
export const DESKTOP_USER_AGENT = `${APP.name} Desktop (${process.platform})`;
