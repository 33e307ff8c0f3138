/*
 * Answers two addresses for pages that act as desktop windows: the bridge script, and the
 * operations that this script posts for the shell. The script is bundled once, in memory, when the
 * door is made, so an edit to its source shows only with a new door.
 */
import { join } from "node:path";
import { readRequest } from "@velmora/core/http/read-request";
import { sendJson } from "@velmora/core/network/answers";
import { build } from "esbuild";
import type { Door } from "../door.ts";
import type { DesktopShell } from "./desktop-shell.ts";
import { THIS_COMPUTER } from "./this-computer.ts";

/** The address of what makes a page a window of the desktop app. */
export const BRIDGE_SCRIPT = "stand/bridge.js";

/** Pages are windows of one desktop app, whose shell keeps their sign-in. */
export async function desktopDoor(shell: DesktopShell): Promise<Door> {
  const { outputFiles } = await build({
    entryPoints: [join(import.meta.dirname, "page-bridge.ts")],
    bundle: true,
    write: false,
  });
  const script = outputFiles[0]?.text ?? "";
  return {
    client: () => ({ clientKind: "desktop", deviceId: THIS_COMPUTER.id }),
    // Read at each call, since the shell's token changes as pages sign in and out.
    token: () => shell.token,
    answer: async (request, response, path) => {
      if (path === `/${BRIDGE_SCRIPT}`) {
        response.writeHead(200, { "Content-Type": "text/javascript; charset=utf-8" }).end(script);
        return true;
      }
      if (path !== "/stand/shell") return false;
      const { operation, args } = JSON.parse((await readRequest(request, 1024 * 1024)) ?? "{}");
      // A failure also goes out with status 200, as an `error` field that the page's bridge throws
      // again.
      const answer = await shell.ask(operation, args).then(
        (value) => ({ value }),
        (error: Error) => ({ error: error.message }),
      );
      sendJson(response, 200, answer);
      return true;
    },
  };
}
