/*
 * Brings the app from a launched browser to its first window and then to its background chores.
 * Slow work (the login shell's path, the device, the connection) is started early and awaited only
 * where its result is needed. Results are put on the shared `shell` as they arrive, and later
 * steps read them from there, so the order of the awaits matters. The helpers below build the page
 * configuration, the browser with its sites, and the bridge to the browser extension.
 */
import { hostname } from "node:os";
import { after } from "@velmora/core/after";
import { systemClock } from "@velmora/core/clock";
import { APP } from "@velmora/protocol/app";
import type { PageConfig } from "../bridge/page-config.ts";
import { runProgram } from "../runtime/run-program.ts";
import type { AppBrowser } from "../runtime/window/app-browser.ts";
import type { LaunchedBrowser } from "../runtime/window/launch-browser.ts";
import { openAppBrowser } from "../runtime/window/open-app-browser.ts";
import { windowsShortcutFiles } from "../runtime/windows-shortcut-files.ts";
import { uiFolder } from "../ui-folder.ts";
import { ExternalUrl } from "./channels/window-channels.ts";
import { openBrowserBridge } from "./open-browser-bridge.ts";
import { openChannels } from "./open-channels.ts";
import { openUpdates } from "./open-updates.ts";
import { panelRoute } from "./openings/panel-route.ts";
import type { Shell } from "./shell.ts";
import { blobSite } from "./sites/blob-site.ts";
import { devSite } from "./sites/dev-site.ts";
import { addressOf, HOSTS } from "./sites/hosts.ts";
import { sandboxedSite } from "./sites/sandboxed-site.ts";
import { readStoredFile } from "./sites/stored-file.ts";
import { uiSite } from "./sites/ui-site.ts";
import { startCommand } from "./start-command.ts";
import { systemHourCycle } from "./system/hour-cycle.ts";
import { handleLinks } from "./system/link-handler.ts";
import { loginShellPath, mergePaths } from "./system/login-shell-path.ts";
import { repairOwnShortcuts } from "./system/windows-shortcuts.ts";

const SHORTCUT_CHECK_MS = 3000;
const { platform } = process;

/** Starts the app up to its first window. Fails with a `NoWindowsError` where none can open. */
export async function startApp(shell: Shell, launched: Promise<LaunchedBrowser>): Promise<void> {
  const { connection, host, services, options } = shell;
  const { env, paths, log, quit } = options;
  const ui = uiFolder();
  if (!ui) throw new Error("The windows’ pages aren’t built: run `npm run build:ui`.");
  // Runs beside the steps below, since a person's shell profile may take seconds to answer. It
  // gives null on Windows or when the shell fails.
  const loginPath = loginShellPath(env, platform, runProgram);
  const device = services.userData.device(hostname(), platform);
  // The configuration is passed on as a promise, so the browser's opening starts before the device
  // and the hour cycle are known.
  const opening = launched.then((each) => openBrowser(shell, each, ui, pageConfig(device, env)));
  // It may fail before anybody waits for it.
  opening.catch(() => {});
  const loading = connection.load();
  const browser = await opening;
  shell.browser = browser;
  // A browser killed by a signal has a null code, which differs from 0 and is logged too. The app
  // quits in either case, even after a clean exit.
  void browser.ended.then(({ code, signal }) => {
    if (code !== 0) log.write(`browser process gone: ${signal ?? "exited"} (${code})`);
    quit();
  });
  shell.device = await device;
  await loading;
  // Folders of the login shell come first: `/opt/bin:/usr/bin` with a `PATH` of `/usr/bin:/bin`
  // gives `/opt/bin:/usr/bin:/bin`.
  shell.path = mergePaths(await loginPath, env.PATH);
  host.start();
  shell.updates = await openUpdates({
    userData: services.userData,
    paths,
    env,
    apps: shell.apps,
    onStatus: (status) => shell.windows.send("updates:status", status),
    quit,
  });
  shell.followConnection();
  // Needs `shell.updates`, so it can't move above `openUpdates`.
  await openChannels(shell, browser, shell.updates);
  await shell.openings.first();
  shell.extension = await openExtension(shell, ui);
  const links = { platform, command: startCommand(), env, home: paths.home, run: runProgram };
  // Links then open in a browser that knows nothing of them, which people notice by themselves.
  handleLinks(links).catch(() => {});
  // Not part of the start itself: nobody awaits the check, and a failure only reaches the log.
  after(systemClock, SHORTCUT_CHECK_MS, () => {
    const files = windowsShortcutFiles();
    const check = { platform, paths, env, version: APP.version, files, run: runProgram, log };
    repairOwnShortcuts(check).catch((error) => log.writeFailure("shortcut check failed", error));
  });
}

/**
 * Taken from `openAppBrowser` so that both stay in step. It is a promise type, which lets the
 * async function below return it.
 */
type KnownConfig = Parameters<typeof openAppBrowser>[1]["pageConfig"];

async function pageConfig(
  device: Promise<PageConfig["device"]>,
  env: NodeJS.ProcessEnv,
): KnownConfig {
  // Any other system, such as FreeBSD, is reported to the pages as `linux`.
  return {
    platform: platform === "darwin" || platform === "win32" ? platform : "linux",
    device: await device,
    hourCycle: await systemHourCycle({ platform, run: runProgram, env }),
    addresses: { blobs: `${addressOf("blobs")}/`, sandboxed: `${addressOf("sandboxed")}/` },
  };
}

function openBrowser(
  shell: Shell,
  launched: LaunchedBrowser,
  ui: string,
  config: KnownConfig,
): Promise<AppBrowser> {
  const { connection, host, options, apps, ports, channels } = shell;
  return openAppBrowser(launched, {
    sites: {
      [HOSTS.ui]: options.env.VELMORA_DEV_URL ? devSite(options.env.VELMORA_DEV_URL) : uiSite(ui),
      [HOSTS.sandboxed]: sandboxedSite(ui),
      [HOSTS.blobs]: blobSite({
        // Functions instead of values, because the site outlives a connection: each call reads the
        // connection and token of that moment.
        connection: () => connection.current,
        token: () => connection.token,
        readLocal: (sha256, range) => host.readBlob(sha256, range),
        fetch,
      }),
    },
    ports,
    channels,
    pageConfig: config,
    // Addresses that the `ExternalUrl` schema refuses are dropped without a message and never
    // reach the system's browser.
    openOutside: (url) => {
      if (!ExternalUrl.safeParse(url).success) return;
      apps.openExternal(url).catch((error) => console.warn("The browser didn’t open:", error));
    },
  });
}

function openExtension(shell: Shell, ui: string) {
  const { connection, host, windows, options } = shell;
  return openBrowserBridge({
    env: options.env,
    log: options.log,
    uiFolder: ui,
    panels: {
      openPanel: (deliver, ended) => host.openPanel(deliver, ended),
      reveal: (place) => void windows.bringForward(panelRoute(place)).catch(() => {}),
      readBlob: (sha256) => readStoredFile(connection, host, sha256),
    },
    // Asked for anew at each call, since the server can change. It gives no host while
    // `shell.device` is unset.
    host: () =>
      shell.device && {
        deviceId: shell.device.id,
        computer: shell.device.name,
        server: connection.serverUrl,
      },
    // Without a server there is nothing to post, so a change of connections is then ignored.
    onConnections: () => {
      if (connection.serverUrl) host.post({ kind: "browsers" });
    },
  });
}
