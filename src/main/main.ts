/**
 * The desktop app: windows on this computer's own backend or on a server. Where no window can open, the
 * backend runs alone, for browsers.
 */
import { mkdirSync } from "node:fs";
import { arch } from "node:os";
import { join } from "node:path";
import { messageOf } from "@velmora/core/message-of";
import { APP } from "@velmora/protocol/app";
import { runWithoutWindow } from "../backend/host.ts";
import { becomeOnlyInstance } from "../runtime/single-instance.ts";
import { systemAppPaths } from "../runtime/system-app-paths.ts";
import { NoWindowsError } from "../runtime/window/open-app-browser.ts";
import { isAppLink } from "./openings/invite-route.ts";
import { quitApp } from "./quit-app.ts";
import { Shell } from "./shell.ts";
import { startApp } from "./start-app.ts";
import { startArguments } from "./start-command.ts";
import { MainLog } from "./user-data/main-log.ts";

const begun = performance.now();
const { env } = process;
const paths = systemAppPaths(env);
const args = startArguments(process.argv.slice(2), env.INIT_CWD);
mkdirSync(paths.userData, { recursive: true, mode: 0o700 });

/** What a later start asks of this one. */
let openAgain = (later: readonly string[]): Promise<void> => shell.openings.again(later);
const isOnly = await becomeOnlyInstance(paths.userData, args, (later) => {
  openAgain(later).catch((error) => console.warn(`Opening failed: ${messageOf(error)}`));
});
if (!isOnly) process.exit(0);

const ownLogs = join(paths.userData, "logs");
const log = new MainLog(paths.isPackaged && !env.VELMORA_CONFIG_DIR ? paths.systemLogs : ownLogs);
log.write(`start ${APP.version} on ${process.platform} ${arch()}`);
process.on("unhandledRejection", (error) => {
  log.writeFailure("unhandled rejection", error);
  console.error(error);
});
process.on("uncaughtExceptionMonitor", (error) => log.writeFailure("uncaught exception", error));

let isEnding = false;
const quit = () => {
  if (isEnding) return;
  isEnding = true;
  void quitApp(shell);
};
const shell = new Shell({ env, paths, args, log, quit });
const signals = ["SIGINT", "SIGTERM", "SIGHUP"] as const;
for (const signal of signals) process.on(signal, quit);

try {
  await startApp(shell);
  log.write(`ready in ${Math.round(performance.now() - begun)} ms`);
} catch (error) {
  // The person may have closed the first window while the rest began.
  if (isEnding) await new Promise(() => {});
  if (error instanceof NoWindowsError) await goOnWithoutWindow(error.message);
  else await giveUp(error);
}

async function goOnWithoutWindow(reason: string): Promise<void> {
  console.log(reason);
  log.write(reason);
  for (const signal of signals) process.off(signal, quit);
  const folders = (all: readonly string[]) => all.filter((argument) => !isAppLink(argument));
  const backend = runWithoutWindow(folders(args));
  openAgain = (later) => backend.open(folders(later));
}

async function giveUp(error: unknown): Promise<void> {
  log.writeFailure("start failed", error);
  const title = `${APP.name} couldn’t start`;
  const message = `${messageOf(error)}\n\nDetails are in ${log.path}.`;
  console.error(`${title}: ${message}`);
  await shell.dialogs.showError(title, message).catch(() => {});
  process.exit(1);
}
