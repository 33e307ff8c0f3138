/** The backend of this computer: the process that the desktop shell starts, and ends. */
import { parentPort } from "node:worker_threads";
import { createBackend } from "@velmora/core/backend/create-backend";
import { Listeners } from "@velmora/core/listeners";
import { messageOf } from "@velmora/core/message-of";
import { APP } from "@velmora/protocol/app";
import { channelOver } from "@velmora/protocol/channel";
import { processLine, workerLine } from "@velmora/protocol/channel-lines";
import type { FromBackend } from "@velmora/protocol/shell-messages";
import { holdFolder } from "../hold-folder.ts";
import { socketPort } from "../socket-port.ts";
import { type ComputerEvents, desktopPlatform } from "./desktop-platform.ts";
import { failStart } from "./fail-start.ts";
import { serveShell } from "./serve-shell.ts";
import { ShellRequests } from "./shell-requests.ts";

// Ctrl-C in a terminal reaches every process at once, but this one ends when the shell says so.
process.on("SIGINT", () => {});

const shell = channelOver(parentPort ? workerLine(parentPort) : processLine(process), socketPort);
const requests = new ShellRequests(shell);
const computerEvents: ComputerEvents = new Listeners();

const platform = desktopPlatform(shell, requests, computerEvents, process.env);
if (!holdFolder(platform.dataDir)) {
  await failStart(shell, `${APP.name} already runs with the files in ${platform.dataDir}.`);
}
const backend = await createBackend(platform).catch((error) => failStart(shell, messageOf(error)));
const end = serveShell(shell, { backend, requests, computerEvents, exit: () => process.exit(0) });
// A computer that shuts down and a terminal that closes tell every process themselves.
for (const signal of ["SIGTERM", "SIGHUP"] as const) process.on(signal, end);
shell.post({ kind: "ready" } satisfies FromBackend);
