/*
 * Connects the shell's services to the channels that the windows call, one group after another.
 * Each group's function gets the shared `channels` and just what it needs. Much of that is passed
 * as functions, so that things which can change, such as the connection or the extension, are read
 * when a window asks and not while this runs. The browser's version is the only thing waited for,
 * and it comes before the first group.
 */
import { join } from "node:path";
import { systemClock } from "@velmora/core/clock";
import { backendSystem } from "@velmora/core/reports/system/backend-system";
import { localDataDir } from "../backend/data-dir.ts";
import { IdentitySignIns } from "../identities/identity-sign-ins.ts";
import { findBrowser } from "../runtime/browser/find-browser.ts";
import { runProgram } from "../runtime/run-program.ts";
import { unaskedPreferences } from "../runtime/unasked-preferences.ts";
import type { AppBrowser } from "../runtime/window/app-browser.ts";
import type { UpdateService } from "../updater/update-service.ts";
import { computerChannels } from "./channels/computer-channels.ts";
import { connectionChannels, privacySettings } from "./channels/connection-channels.ts";
import { extensionChannels } from "./channels/extension-channels.ts";
import { fileChannels } from "./channels/file-channels.ts";
import { paneChannels } from "./channels/pane-channels.ts";
import { speechChannels } from "./channels/speech-channels.ts";
import { systemChannels } from "./channels/system-channels.ts";
import { updateChannels } from "./channels/update-channels.ts";
import { windowChannels } from "./channels/window-channels.ts";
import { dataFolder } from "./data-folder.ts";
import { openInEditor } from "./files/open-in-editor.ts";
import { menuActions } from "./menu/menu-actions.ts";
import { clientSystem } from "./reports/client-system.ts";
import { desktopDiagnostics } from "./reports/desktop-diagnostics.ts";
import type { Shell } from "./shell.ts";
import { readStoredFile } from "./sites/stored-file.ts";

/** Answers the windows from now on. */
export async function openChannels(
  shell: Shell,
  browser: AppBrowser,
  updates: UpdateService,
): Promise<void> {
  const { channels, connection, host, windows, menu, apps, dialogs, computer, services } = shell;
  const { env, paths, log, quit } = shell.options;
  const { userData, loginItem, awake, speech } = services;
  const { platform } = process;
  // Both the diagnostics and the system report use this value. If the browser can't tell it, the
  // whole function rejects before any channel is set up.
  const engine = await browser.version();
  const openPrivacySettings = privacySettings(platform, apps);
  // A function, because the folder depends on the connection, which can change later. A stored
  // path would go on naming the folder of the earlier connection.
  const ownFolder = () => dataFolder(connection.current, env, userData.folder);

  // The menu's actions share `apps` and `quit` with the rest of the shell, so quitting from the
  // menu takes the same way.
  windowChannels(channels, { windows, host, menu, apps, act: menuActions({ apps, quit }) });
  connectionChannels(channels, {
    connection,
    host,
    lendingFile: userData.lendingFile,
    openPrivacySettings,
    identities: new IdentitySignIns({
      // The search for a browser runs when this is called, not while the channels are set up.
      program: () => findBrowser(platform, env),
      env,
      isHidden: shell.isHidden,
      fetch,
    }),
    fetch,
  });
  fileChannels(channels, {
    dialogs,
    apps,
    userData,
    paths,
    scratchFolder: join(localDataDir(env), "scratch-workspaces"),
    // Puts the shell's `path` in place of PATH when there is one and keeps the app's own
    // otherwise. It has to follow the spread of `env`, or the old PATH would win. The environment
    // is put together at each call, so a path that becomes known later still counts.
    openInEditor: (editor, path) => {
      const programs = { ...env, PATH: shell.path ?? env.PATH };
      return openInEditor(editor, path, { platform, env: programs, run: runProgram });
    },
    readBlob: (sha256) => readStoredFile(connection, host, sha256),
    run: runProgram,
  });
  systemChannels(channels, {
    platform,
    dataFolder: ownFolder,
    loginItem,
    apps,
    awake,
    preferences: unaskedPreferences,
    openPrivacySettings,
    // The engine version is the one read above, while the data folder is worked out anew for each
    // request.
    diagnostics: (lines) =>
      desktopDiagnostics({
        lines,
        versions: { runtime: process.versions.node, engine },
        isPackaged: paths.isPackaged,
        log,
        appFolders: [ownFolder(), userData.folder, join(log.path, "..")],
      }),
    // System, graphics and displays are passed as functions, so each report can ask for them
    // afresh; only the engine version is fixed.
    reportSystem: () =>
      clientSystem({
        system: () => backendSystem(ownFolder()),
        graphics: () => browser.graphics(),
        displays: () => browser.displays(),
        engineVersion: engine,
        clock: systemClock,
      }),
    // False as well while there is no connection, since `current` may be null.
    isLocal: () => connection.current?.mode === "local",
    // The screen lock belongs to the backend, so the request is posted to the host and not handled
    // here.
    removeScreenLock: () => host.post({ kind: "removeScreenLock" }),
  });
  updateChannels(channels, updates);
  paneChannels(channels, shell.pane);
  speechChannels(channels, speech);
  extensionChannels(channels, {
    apps,
    folder: join(paths.resources, "browser-extension"),
    // Null stands for no extension. It is looked up at each call, so one that is set later is
    // found without registering the channels again.
    status: () => shell.extension?.status() ?? null,
  });
  // True on every system but macOS, and on macOS when the variable holds any text, even "0".
  // `askForAccessibility` is then null; only a Mac without that variable gets the function that
  // asks from this process.
  const isHelped = platform !== "darwin" || Boolean(env.VELMORA_COMPUTER_HELPER);
  computerChannels(channels, {
    computer,
    askForAccessibility: isHelped ? null : () => unaskedPreferences.askForAccessibility(),
    openPrivacySettings,
  });
}
