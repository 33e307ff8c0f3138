import { homedir } from "node:os";
import { join } from "node:path";
import { systemClock } from "@velmora/core/clock";
import { messageOf } from "@velmora/core/message-of";
import { localConfigDir } from "../backend/data-dir.ts";
import { startArtifactPages } from "../browser/artifact-pages.ts";
import {
  type BrowserBridge,
  type BrowserHost,
  startBrowserBridge,
} from "../browser/bridge/browser-bridge.ts";
import type { PanelShell } from "../browser/panel/panel-link.ts";
import { runProgram } from "../runtime/run-program.ts";
import type { MainLog } from "./user-data/main-log.ts";

/** The way to the person's own browsers. The app runs on without it: null, and a line in the log. */
export async function openBrowserBridge(needs: {
  readonly env: NodeJS.ProcessEnv;
  readonly log: Pick<MainLog, "write" | "writeFailure">;
  readonly panels: Omit<PanelShell, "artifactBase">;
  /** Where the built window UI is. */
  readonly uiFolder: string;
  readonly host: () => BrowserHost | null;
  readonly onConnections: () => void;
}): Promise<BrowserBridge | null> {
  const { env, log, panels, uiFolder, host, onConnections } = needs;
  try {
    return await startBrowserBridge({
      configDir: localConfigDir(env),
      executable: process.execPath,
      script: join(import.meta.dirname, "../browser/host/main.ts"),
      // A run with a configuration of its own leaves the person's browsers alone.
      register: !env.VELMORA_CONFIG_DIR || env.VELMORA_BROWSER_REGISTER === "1",
      platform: process.platform,
      home: homedir(),
      env,
      run: runProgram,
      log: (message) => log.write(message),
      panels: { ...panels, artifactBase: artifactBase(uiFolder, log) },
      host,
      onConnections,
      clock: systemClock,
    });
  } catch (error) {
    log.writeFailure("Velmora for Chrome couldn't start", error);
    return null;
  }
}

/** Starts the pages with the first side panel; a start that failed is tried again with the next. */
function artifactBase(uiFolder: string, log: Pick<MainLog, "write">): PanelShell["artifactBase"] {
  let pages: ReturnType<typeof startArtifactPages> | null = null;
  return async () => {
    pages ??= startArtifactPages(uiFolder);
    try {
      return (await pages).base;
    } catch (error) {
      pages = null;
      log.write(`The side panel's artifact pages couldn't start: ${messageOf(error)}`);
      return null;
    }
  };
}
