/** Connects the desktop app to a server: its windows, and what the person lends from this computer. */
import { parentPort } from "node:worker_threads";
import { plainHttpFetch } from "@velmora/core/http/plain-http-fetch";
import { channelOver } from "@velmora/protocol/channel";
import { processLine, workerLine } from "@velmora/protocol/channel-lines";
import { type FromConnection, ToConnection } from "@velmora/protocol/connection-messages";
import { ShellRequests } from "../backend/shell-requests.ts";
import { socketPort } from "../socket-port.ts";
import { createDeviceLink } from "./device-link.ts";
import { deviceServices } from "./device-services.ts";
import { readLending } from "./lending/lending-file.ts";
import { diagnose } from "./link-problem.ts";
import { ProblemReports } from "./problem-reports.ts";
import { readStart } from "./read-start.ts";
import { trustedFolders } from "./trusted-folders.ts";
import { createRelay } from "./window-relay.ts";

// Ctrl-C in a terminal reaches every process at once, but this one ends when the shell says so.
process.on("SIGINT", () => {});

const { serverUrl, device, ...folders } = readStart(process.argv.slice(2), process.env);
const now = Date.now;

const shell = channelOver(parentPort ? workerLine(parentPort) : processLine(process), socketPort);
const tell = (message: FromConnection) => shell.post(message);
const requests = new ShellRequests(shell);

const problems = new ProblemReports({
  diagnose: () => diagnose(serverUrl),
  report: (problem) => tell({ kind: "link", problem }),
  now,
});
const relay = createRelay({
  serverUrl,
  deviceId: device.id,
  up: () => problems.connected(),
  failed: (failures) => void problems.failed(failures),
});

const trusted = () => trustedFolders(folders.trustedFoldersFile);
const services = deviceServices({
  ...folders,
  deviceName: device.name,
  lending: () => readLending(folders.lendingFile, serverUrl),
  trustedFolders: trusted,
  computer: (...call) => requests.computer(...call),
  browser: (...call) => requests.browser(...call),
  fetch: plainHttpFetch(fetch),
  env: process.env,
  now,
});
const { runner } = folders;
const link = createDeviceLink({ serverUrl, device, runner, trustedFolders: trusted, services });

const end = () => {
  link.close({ exiting: true });
  process.exit(0);
};
// A computer that shuts down and a terminal that closes tell every process themselves.
for (const signal of ["SIGTERM", "SIGHUP"] as const) process.on(signal, end);
// Without its shell nobody can reach or end this process.
shell.onClose(end);

shell.onMessage((received, port) => {
  const message = ToConnection.safeParse(received).data;
  switch (message?.kind) {
    case "res":
      return requests.answered(message);
    case "connect":
      return port ? relay.link(port, message.token) : undefined;
    case "token":
      return link.setToken(message.token);
    case "lending":
      return link.lendingChanged();
    case "browsers":
      return link.helloChanged();
    case "importing":
      return services.allowImport();
    case "shutdown":
      return end();
  }
});
tell({ kind: "ready" });
