import { homedir } from "node:os";
import { join } from "node:path";
import { homeRoots } from "../extensions/extension-roots.ts";
import { EXTENSION_KINDS } from "../extensions/extension-source.ts";
import { hostFs } from "../extensions/host-fs.ts";
import { watchHost } from "../extensions/watch-host.ts";
import { isAnyone } from "./clients/connection.ts";
import { pluginRegistry } from "./installs.ts";
import type { Services } from "./services.ts";

/** Tells everybody when what this machine holds for agents changes. Answers how to stop. */
export function watchExtensions({ platform, broadcasts }: Services): () => void {
  const { configDir, surface } = platform;
  const paths = EXTENSION_KINDS.map((kind) => join(configDir, kind));
  paths.push(pluginRegistry(configDir));
  if (surface === "desktop") {
    // Claude Code's folders too, whether they count now or not.
    const place = { folder: homedir(), sep: hostFs.sep, claudeCode: true };
    paths.push(...EXTENSION_KINDS.flatMap((kind) => homeRoots(place, kind, false)));
    paths.push(join(homedir(), ".claude", "plugins", "installed_plugins.json"));
  }
  return watchHost(paths, () => broadcasts.emitWhere(isAnyone, "extensions.changed", {}));
}
