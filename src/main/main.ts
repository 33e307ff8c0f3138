/**
 * The desktop app: windows on this computer's own backend or on a server. Where no window can open, the
 * backend runs alone, for browsers.
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { becomeOnlyInstance } from "../runtime/single-instance.ts";
import { systemAppPaths } from "../runtime/system-app-paths.ts";
import { launchBrowser } from "../runtime/window/launch-browser.ts";
import { addressOf } from "./sites/hosts.ts";
import { startArguments } from "./start-command.ts";

const { env, platform } = process;
const paths = systemAppPaths(env);
const args = startArguments(process.argv.slice(2), env.INIT_CWD);
mkdirSync(paths.userData, { recursive: true, mode: 0o700 });

const running = Promise.withResolvers<(later: readonly string[]) => Promise<void>>();
const isOnly = await becomeOnlyInstance(paths.userData, args, async (later) => {
  await (await running.promise)(later);
});
if (!isOnly) process.exit(0);

const browser = launchBrowser({
  platform,
  env,
  isHidden: Boolean(env.VELMORA_HIDE_WINDOW),
  profileFolder: join(paths.userData, "browser"),
  origin: addressOf("ui"),
});
// All the rest loads while the browser starts, so nothing above may need much. A failure is told later.
await browser.catch(() => {});
const { runApp } = await import("./run-app.ts");
running.resolve(runApp({ env, paths, args, browser }));
