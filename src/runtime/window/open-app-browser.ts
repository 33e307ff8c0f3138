/*
 * Ties a launched browser to the rest of the app: its server gets the sites and the page sockets,
 * and its windows get their script, credentials and message handler. It returns once the browser
 * has taken its settings, which can be before the page script is ready; the first opening waits
 * for that.
 */
import type { PageConfig } from "../../bridge/page-config.ts";
import type { Site } from "../addresses/address-server.ts";
import { AppBrowser } from "./app-browser.ts";
import { bridgeScript } from "./bridge-script.ts";
import { BINDING, RECEIVER } from "./browser-window.ts";
import { type LaunchedBrowser, NoWindowsError } from "./launch-browser.ts";
import type { PageChannels } from "./page-channels.ts";
import type { WindowPorts } from "./window-ports.ts";

export interface AppBrowserNeeds {
  /** By host name. */
  readonly sites: Readonly<Record<string, Site>>;
  readonly ports: WindowPorts;
  readonly channels: PageChannels;
  /** May take a while, in which the browser starts. */
  readonly pageConfig: Promise<Omit<PageConfig, "binding" | "receiver" | "origin">>;
  readonly openOutside: (url: string) => void;
}

/** Makes a browser that was just started the one of the app's windows. */
export async function openAppBrowser(
  { options, process, server }: LaunchedBrowser,
  needs: AppBrowserNeeds,
): Promise<AppBrowser> {
  const { isHidden, origin } = options;
  const { sites, ports, channels, pageConfig, openOutside } = needs;
  server.serve({ sites, takeSocket: (...request) => ports.take(...request) });
  // Not awaited, so the bundling and the configuration go on while the browser is prepared. The
  // fixed names come after the configuration and win over it.
  const script = Promise.all([bridgeScript(), pageConfig]).then(([scriptFor, config]) =>
    scriptFor({ ...config, origin, binding: BINDING, receiver: RECEIVER }),
  );
  const browser = new AppBrowser({
    process,
    hasDisplay: !isHidden,
    origin,
    script,
    credentials: { username: server.user, password: server.password },
    received: (...message) => void channels.received(...message),
    openOutside,
  });
  try {
    await browser.prepare();
  } catch {
    // Whatever went wrong, the caller gets the one kind of error whose message is meant for the
    // person.
    throw new NoWindowsError("No window opens: the browser didn’t start.");
  }
  return browser;
}
