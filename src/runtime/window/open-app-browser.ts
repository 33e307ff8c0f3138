import type { PageConfig } from "../../bridge/page-config.ts";
import { AddressServer, type Site } from "../addresses/address-server.ts";
import { BrowserProcess } from "../browser/browser-process.ts";
import { lastingProfile } from "../browser/browser-profile.ts";
import { displayEnvironment, hasDisplay } from "../browser/display-access.ts";
import { findBrowser } from "../browser/find-browser.ts";
import { AppBrowser, beginning } from "./app-browser.ts";
import { bridgeScript } from "./bridge-script.ts";
import { BINDING, RECEIVER } from "./browser-window.ts";
import type { PageChannels } from "./page-channels.ts";
import type { WindowPorts } from "./window-ports.ts";

/** Why no window can open here. The message is a sentence for the person. */
export class NoWindowsError extends Error {
  override readonly name = "NoWindowsError";
}

export interface AppBrowserNeeds {
  readonly platform: NodeJS.Platform;
  readonly env: NodeJS.ProcessEnv;
  /** Its pages are drawn for nobody, as in automated runs. */
  readonly isHidden: boolean;
  /** Keeps what the pages store. */
  readonly profileFolder: string;
  readonly origin: string;
  /** By host name. */
  readonly sites: Readonly<Record<string, Site>>;
  readonly ports: WindowPorts;
  readonly channels: PageChannels;
  /** May take a while, in which the browser starts. */
  readonly pageConfig: Promise<Omit<PageConfig, "binding" | "receiver" | "origin">>;
  readonly openOutside: (url: string) => void;
}

/** Starts the browser that shows the app's windows, with the server that has their pages. */
export async function openAppBrowser(needs: AppBrowserNeeds): Promise<AppBrowser> {
  const { platform, env, isHidden, origin, sites, ports, channels, pageConfig } = needs;
  const program = findBrowser(platform, env);
  if (!program) {
    throw new NoWindowsError(
      "No window opens: there is no Chromium, Chrome, Edge or Brave on this computer.",
    );
  }
  if (!isHidden && !hasDisplay(platform, env)) {
    throw new NoWindowsError("No window opens: there is no display.");
  }
  const server = new AddressServer({
    sites,
    takeSocket: (...request) => ports.take(...request),
    held: beginning(origin),
  });
  const port = await server.listen();
  const profile = lastingProfile(needs.profileFolder);
  const process = new BrowserProcess({
    program,
    profile,
    env: displayEnvironment(env, profile),
    hasDisplay: !isHidden,
    opens: beginning(origin),
    args: [
      `--proxy-server=127.0.0.1:${port}`,
      // Also for addresses of this computer, which otherwise go past any proxy.
      "--proxy-bypass-list=<-loopback>",
      "--enable-features=MessagePortCloseEvent",
      ...(platform === "linux" && !env.DISPLAY && !isHidden ? ["--ozone-platform=wayland"] : []),
    ],
  });
  void process.ended.then(() => server.close());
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
    openOutside: needs.openOutside,
  });
  try {
    await browser.prepare();
  } catch {
    throw new NoWindowsError(`No window opens: ${program} didn’t start.`);
  }
  return browser;
}
