/*
 * Builds the object through which the backend core reaches its surroundings. Folders come from the
 * environment, while secrets, browser calls and computer calls go to the shell as questions
 * through `requests`. Plain notices are posted to the shell and nothing waits for them. Computer
 * events travel the other way, from the shared listeners to whoever subscribes on the platform.
 */
import { existsSync } from "node:fs";
import { hostname } from "node:os";
import type { BackendPlatform, Logger } from "@velmora/core/backend/backend-platform";
import type { Listeners } from "@velmora/core/listeners";
import { hostRunnerBinary } from "@velmora/core/workspaces/runner-client";
import type { Port } from "@velmora/protocol/channel";
import type { FromBackend } from "@velmora/protocol/shell-messages";
import { uiFolder } from "../ui-folder.ts";
import { localConfigDir, localDataDir } from "./data-dir.ts";
import type { ShellRequests } from "./shell-requests.ts";
import { browserUserAgent, createWebFetch } from "./web-fetch.ts";

/** What the shell tells about the use of this computer by a session. */
export type ComputerEvents = Listeners<{
  readonly sessionId: string;
  readonly event: { readonly type: string };
}>;

/** The backend's surroundings when the desktop app on this computer hosts it. */
export function desktopPlatform(
  shell: Port,
  requests: ShellRequests,
  computerEvents: ComputerEvents,
  env: NodeJS.ProcessEnv,
): BackendPlatform {
  const post = (message: FromBackend) => shell.post(message);
  // Looked up once, when the platform is built. Null leaves the `runnerDir` key out of the result
  // altogether, because spreading null adds nothing.
  const runnerDir = runnerFolder(env.VELMORA_RUNNER_DIR);
  return {
    surface: "desktop",
    configDir: localConfigDir(env),
    dataDir: localDataDir(env),
    cipher: requests.cipher,
    ...(runnerDir && { runnerDir }),
    share: { uiDir: uiFolder() },
    webFetch: createWebFetch(fetch, browserUserAgent(process.platform)),
    folderTrusted: (root) => post({ kind: "trusted", root }),
    coopAwake: (sessionIds) => post({ kind: "coop-awake", sessionIds: [...sessionIds] }),
    browser: { call: (method, params) => requests.browser(method, params) },
    computer: {
      // Only exactly `true` counts as available. A request that the shell refuses still rejects
      // instead of giving false.
      available: async () => (await requests.computer("", "available", {})) === true,
      call: (sessionId, method, params) => requests.computer(sessionId, method, params),
      onEvent: (listener) =>
        computerEvents.add(({ sessionId, event }) => listener(sessionId, event)),
      // For example `studio.local` becomes `studio`; a name without that ending stays as it is.
      name: () => hostname().replace(/\.local$/, ""),
    },
    env,
    logger,
  };
}

const logger: Logger = {
  info: (message, data) => console.log(message, data ?? ""),
  error: (message, error) =>
    console.error(message, error instanceof Error ? error.message : (error ?? "")),
};

function runnerFolder(folder: string | undefined): string | null {
  // A folder that is set isn't enough: the binary that this host needs must exist for it too.
  if (folder && existsSync(hostRunnerBinary(folder))) return folder;
  console.error(
    `There is no runner build in ${folder || "(unset)"}: folders on this computer can’t be opened.`,
  );
  return null;
}
