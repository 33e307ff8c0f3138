/*
 * Shows the connection in the desktop app, and in a browser a link to the help on the setup token.
 */
import { APP } from "@velmora/protocol/app";
import { openExternal } from "../../client/open-external.ts";
import { desktopBridge } from "../../client/platform.ts";
import { ConnectionLine } from "./connection-line.tsx";
import { LinkButton } from "./link-button.tsx";

/**
 * The leading slash replaces any path that APP.docs may have.
 */
const tokenHelp = new URL("/self-hosting/#run-it", APP.docs).href;

export function SetupFooter() {
  if (desktopBridge) return <ConnectionLine />;
  return (
    <LinkButton onClick={() => openExternal(tokenHelp)}>
      Where do I find the setup token?
    </LinkButton>
  );
}
