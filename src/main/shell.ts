/*
 * Builds the main process's parts and wires them together with callbacks. Parts that need each
 * other, such as host and connection, reach one another through functions that read the shell's
 * fields when called, so neither has to exist first. Fields that start as null, such as the
 * browser, device and updates, are filled in after construction, and the callbacks cope with null
 * or throw. Once the backend answers or somebody signs in, control comes back to one method that
 * checks for updates and opens waiting folders.
 */
import { systemClock } from "@velmora/core/clock";
import { THIS_COMPUTER } from "@velmora/protocol/computer";
import type { DeviceInfo } from "@velmora/protocol/device-link";
import type { BrowserBridge } from "../browser/bridge/browser-bridge.ts";
import type { ComputerController } from "../computer/computer-controller.ts";
import { healthCheck } from "../remote/choice/resolve-server.ts";
import type { AppPaths } from "../runtime/app-paths.ts";
import { desktopApps } from "../runtime/desktop-apps.ts";
import { desktopDialogs } from "../runtime/desktop-dialogs.ts";
import { pageDialogs } from "../runtime/page-dialogs.ts";
import { runProgram } from "../runtime/run-program.ts";
import type { AppBrowser } from "../runtime/window/app-browser.ts";
import { PageChannels } from "../runtime/window/page-channels.ts";
import { WindowPorts } from "../runtime/window/window-ports.ts";
import type { UpdateService } from "../updater/update-service.ts";
import { openComputer } from "./computer/open-computer.ts";
import { AppConnection } from "./connection/app-connection.ts";
import { childEnvironment } from "./host/child-environment.ts";
import { ProcessHost } from "./host/process-host.ts";
import { requestAnswers } from "./host/request-answers.ts";
import { startHosted } from "./host/start-hosted.ts";
import { AppMenu } from "./menu/app-menu.ts";
import { openPane } from "./open-pane.ts";
import { AppOpenings } from "./openings/app-openings.ts";
import { FolderOpener } from "./openings/folder-opener.ts";
import { shellServices } from "./shell-services.ts";
import { addressOf } from "./sites/hosts.ts";
import { startCommand } from "./start-command.ts";
import type { MainLog } from "./user-data/main-log.ts";
import { AppWindows } from "./windows/app-windows.ts";

export interface ShellOptions {
  readonly env: NodeJS.ProcessEnv;
  readonly paths: AppPaths;
  /** Links and folders that the person started the app with. */
  readonly args: readonly string[];
  readonly log: MainLog;
  readonly quit: () => void;
}

const { platform } = process;

/** The parts of the desktop app's main process, joined to each other. The start fills in the rest. */
export class Shell {
  readonly options: ShellOptions;
  readonly services: ReturnType<typeof shellServices>;
  /**
   * Field initializers run from top to bottom before the constructor's body, so channels has to
   * stand above dialogs, which uses it.
   */
  readonly channels = new PageChannels();
  readonly ports = new WindowPorts(addressOf("ui"));
  readonly apps = desktopApps(platform, runProgram);
  readonly dialogs = desktopDialogs(platform, runProgram, pageDialogs(this.channels));
  readonly computer: ComputerController;
  readonly host: ProcessHost;
  readonly connection: AppConnection;
  readonly windows: AppWindows;
  readonly menu: AppMenu;
  readonly folders: FolderOpener;
  readonly openings: AppOpenings;
  readonly pane: ReturnType<typeof openPane>;
  /**
   * Has to be set before the host starts a backend, or that start throws.
   */
  device: DeviceInfo | null = null;
  updates: UpdateService | null = null;
  browser: AppBrowser | null = null;
  /** The way to the person's own browsers; null when it didn't start. */
  extension: BrowserBridge | null = null;
  /** Where the processes find programs. */
  path: string | null;

  /**
   * The order matters. The create methods read options and services, the host takes the finished
   * computer, the connection takes the finished host, and openings takes windows and folders.
   * Moving one up would hand undefined to another part.
   */
  constructor(options: ShellOptions) {
    const { env, args, log } = options;
    this.options = options;
    this.path = env.PATH ?? null;
    this.services = shellServices(options.paths, startCommand(), env);
    this.windows = this.#createWindows();
    this.computer = this.#createComputer();
    this.host = this.#createHost();
    this.connection = this.#createConnection();
    this.menu = new AppMenu(
      () => ({
        isMac: platform === "darwin",
        isLocal: this.connection.current?.mode === "local",
        isPackaged: options.paths.isPackaged,
      }),
      (menus) => this.windows.send("menu:items", menus),
    );
    this.folders = new FolderOpener({
      trust: (folder) => this.services.userData.trust(folder),
      openPort: () => {
        const { token } = this.connection;
        // Without a token there is no port, so FolderOpener keeps its folders waiting until
        // somebody signs in.
        return token === null ? null : this.host.openPort(token);
      },
      show: (route) => this.windows.bringForward(route),
    });
    this.pane = openPane(platform, env, this.services.userData.folder);
    this.openings = new AppOpenings(args, {
      windows: this.windows,
      folders: this.folders,
      isHidden: this.isHidden,
      log: (line) => log.write(line),
    });
  }

  /** For automated runs: nobody sees the windows. */
  get isHidden(): boolean {
    // Any text that isn't empty hides the windows, "0" included.
    return Boolean(this.options.env.VELMORA_HIDE_WINDOW);
  }

  /** Updates come from the person's server, when there is one. */
  followConnection(): void {
    const { serverUrl, token } = this.connection;
    // Does nothing while updates is null, so a service assigned later learns the server only at
    // the next call.
    this.updates?.setServer(serverUrl === null ? null : { url: serverUrl, token });
  }

  #createWindows(): AppWindows {
    const { log, quit } = this.options;
    return new AppWindows({
      open: async (hash, size) => {
        if (!this.browser) throw new Error("The windows’ browser isn’t there.");
        // The route is put behind the slash as it is: "#/join/v1.a" gives the page's address
        // followed by "/#/join/v1.a".
        const window = await this.browser.open(`${addressOf("ui")}/${hash}`, size);
        window.onClose(() => this.pane.closed(window));
        return window;
      },
      log: (line) => log.write(line),
      allClosed: () => {
        // On macOS an app usually keeps running without windows; elsewhere closing the last one
        // quits.
        if (platform !== "darwin") quit();
      },
      clock: systemClock,
    });
  }

  #createComputer(): ComputerController {
    const { env, paths, log } = this.options;
    return openComputer({
      env,
      paths,
      settingsPath: this.services.userData.computerSettingsFile,
      windows: () => this.windows.list(),
      // Before the browser is there, the list of displays is empty instead of an error.
      displays: async () => (await this.browser?.displays()) ?? [],
      isHidden: this.isHidden,
      log: (line) => log.write(line),
      // A server learns it from what its sessions are refused next.
      event: (backend, sessionId, event) => {
        // Only events of this computer's own backend go to the host; those of others are dropped
        // here.
        if (backend === THIS_COMPUTER) this.host.post({ kind: "computerEvent", sessionId, event });
      },
      changed: () => this.windows.send("computer:changed"),
    });
  }

  #createHost(): ProcessHost {
    const { env, paths } = this.options;
    const { encryption, userData, awake } = this.services;
    const answer = requestAnswers({
      encryption,
      // A function, because the connection is created after the host. The browser bridge below is
      // one too, since it can appear later or stay null.
      connection: () => this.connection,
      computer: this.computer,
      browser: () => this.extension,
    });
    return new ProcessHost({
      connection: () => this.connection.current,
      token: () => this.connection.token,
      start: (connection) => {
        if (!this.device) throw new Error("This computer isn’t known yet.");
        // Made anew for each start, so a changed path reaches the next process.
        const childEnv = childEnvironment(env, this.path, paths, userData);
        return startHosted(connection, this.device, childEnv);
      },
      answer,
      offerSocket: (taken) => this.ports.offer(taken),
      ready: () => this.#reached(),
      problemChanged: (problem) => this.windows.send("connection:problem", problem),
      coopAwake: (sessionIds) => awake.set("backend", sessionIds),
      trusted: (root) => {
        // A trusted root counts only while the backend runs locally. With a server, or with no
        // connection, the message is ignored.
        if (this.connection.current?.mode !== "local") return;
        userData.trust(root).catch((error) => console.warn("Could not trust a folder:", error));
      },
      clock: systemClock,
    });
  }

  #createConnection(): AppConnection {
    return new AppConnection({
      data: this.services.userData,
      host: this.host,
      answers: healthCheck(fetch),
      changed: () => {
        // The update server follows the connection, and the menu is rebuilt because its isLocal
        // depends on the mode.
        this.followConnection();
        this.menu.rebuild();
      },
      signedIn: () => this.#reached(),
      reloadWindows: () => {
        // Each reload handles its own failure, so a window that can't reload doesn't disturb the
        // others.
        for (const window of this.windows.list()) window.reload().catch(() => {});
      },
    });
  }

  /** The backend answers, or somebody signed in there. */
  #reached(): void {
    // Can run several times, for the backend and for each sign-in. That does no harm to the
    // folders: openWaiting returns at once when none wait, and keeps them when there is no token
    // yet.
    void this.updates?.checkAutomatically();
    void this.folders.openWaiting();
  }
}
