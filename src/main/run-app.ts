/*
 * Starts the desktop app and decides how it goes on or ends. It sets up the log and the process
 * handlers, builds the shell and lets startApp run in the background while it returns at once. A
 * start that finds no way to show windows switches to a backend without them, and other failures
 * are shown before the process exits. The returned function follows that switch, because it looks
 * up openAgain at each call.
 */
import { arch } from "node:os";
import { join } from "node:path";
import { messageOf } from "@velmora/core/message-of";
import { APP } from "@velmora/protocol/app";
import { runWithoutWindow } from "../backend/host.ts";
import type { AppPaths } from "../runtime/app-paths.ts";
import { type LaunchedBrowser, NoWindowsError } from "../runtime/window/launch-browser.ts";
import { isAppLink } from "./openings/invite-route.ts";
import { quitApp } from "./quit-app.ts";
import { Shell } from "./shell.ts";
import { startApp } from "./start-app.ts";
import { MainLog } from "./user-data/main-log.ts";

export interface AppStart {
  readonly env: NodeJS.ProcessEnv;
  readonly paths: AppPaths;
  /** Links and folders that the person started the app with. */
  readonly args: readonly string[];
  readonly browser: Promise<LaunchedBrowser>;
}

const signals = ["SIGINT", "SIGTERM", "SIGHUP"] as const;

/** Runs the app until it ends the process. Returns what takes the arguments of later starts. */
export function runApp(start: AppStart): (later: readonly string[]) => Promise<void> {
  const { env, paths, args, browser } = start;
  const ownLogs = join(paths.userData, "logs");
  // A packaged app logs to the system's folder unless VELMORA_CONFIG_DIR is set; otherwise the
  // logs stay with the user data.
  const log = new MainLog(paths.isPackaged && !env.VELMORA_CONFIG_DIR ? paths.systemLogs : ownLogs);
  log.write(`start ${APP.version} on ${process.platform} ${arch()}`);
  // With this listener Node no longer ends the process on an unhandled rejection.
  process.on("unhandledRejection", (error) => {
    log.writeFailure("unhandled rejection", error);
    console.error(error);
  });
  // The monitor event only observes: an uncaught exception still ends the process.
  process.on("uncaughtExceptionMonitor", (error) => log.writeFailure("uncaught exception", error));

  // A signal and the last closed window can both ask to quit, but quitApp must run once.
  let isEnding = false;
  const quit = () => {
    if (isEnding) return;
    isEnding = true;
    void quitApp(shell);
  };
  const shell = new Shell({ env, paths, args, log, quit });
  for (const signal of signals) process.on(signal, quit);

  let openAgain = (later: readonly string[]) => shell.openings.again(later);
  const goOnWithoutWindow = (reason: string) => {
    console.log(reason);
    log.write(reason);
    // From here the shell's quit must not answer signals, since the backend without a window takes
    // over.
    for (const signal of signals) process.off(signal, quit);
    // Links lead to places in a window, so only folders are passed on.
    const folders = (all: readonly string[]) => all.filter((argument) => !isAppLink(argument));
    const backend = runWithoutWindow(folders(args));
    openAgain = (later) => backend.open(folders(later));
  };

  startApp(shell, browser).then(
    () => log.write(`ready in ${Math.round(performance.now())} ms`),
    async (error) => {
      // The person may have closed the first window while the rest began.
      if (isEnding) return;
      if (error instanceof NoWindowsError) goOnWithoutWindow(error.message);
      else await giveUp(shell, error);
    },
  );
  return async (later) => {
    await openAgain(later).catch((error) => console.warn(`Opening failed: ${messageOf(error)}`));
  };
}

async function giveUp({ options, dialogs }: Shell, error: unknown): Promise<void> {
  const { log } = options;
  log.writeFailure("start failed", error);
  const title = `${APP.name} couldn’t start`;
  const message = `${messageOf(error)}\n\nDetails are in ${log.path}.`;
  console.error(`${title}: ${message}`);
  // A dialog that fails is ignored, so the exit with code 1 still follows.
  await dialogs.showError(title, message).catch(() => {});
  process.exit(1);
}
