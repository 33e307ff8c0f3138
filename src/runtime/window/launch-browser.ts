import { AddressServer } from "../addresses/address-server.ts";
import { BrowserProcess } from "../browser/browser-process.ts";
import { lastingProfile } from "../browser/browser-profile.ts";
import { displayEnvironment, hasDisplay } from "../browser/display-access.ts";
import { findBrowser } from "../browser/find-browser.ts";
import { beginning } from "./beginning.ts";

/** Why no window can open here. The message is a sentence for the person. */
export class NoWindowsError extends Error {
  override readonly name = "NoWindowsError";
}

export interface LaunchOptions {
  readonly platform: NodeJS.Platform;
  readonly env: NodeJS.ProcessEnv;
  /** Its pages are drawn for nobody, as in automated runs. */
  readonly isHidden: boolean;
  /** Keeps what the pages store. */
  readonly profileFolder: string;
  /** Of the app's own pages. */
  readonly origin: string;
}

export interface LaunchedBrowser {
  readonly options: LaunchOptions;
  readonly process: BrowserProcess;
  readonly server: AddressServer;
}

/** Starts the browser that shows the app's windows, which takes longest, before anything else is ready. */
export async function launchBrowser(options: LaunchOptions): Promise<LaunchedBrowser> {
  const { platform, env, isHidden, profileFolder, origin } = options;
  const program = findBrowser(platform, env);
  if (!program) {
    throw new NoWindowsError(
      "No window opens: there is no Chromium, Chrome, Edge or Brave on this computer.",
    );
  }
  if (!isHidden && !hasDisplay(platform, env)) {
    throw new NoWindowsError("No window opens: there is no display.");
  }
  const server = new AddressServer(beginning(origin));
  const port = await server.listen();
  const profile = lastingProfile(profileFolder);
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
  return { options, process, server };
}
