import { join, sep } from "node:path";
import { watchHost } from "@velmora/core/extensions/watch-host";
import { homeAllowance } from "./home-allowance.ts";

/** Calls back after each burst of changes to what a scan of the home folder reads. Answers how to stop. */
export function watchHome(home: string, onChange: () => void): () => void {
  const { folders, files } = homeAllowance(home, sep);
  const inClaude = (...names: string[]) => join(home, ".claude", ...names);
  // Plugins only change with their list.
  const definitions = folders.filter((folder) => folder !== inClaude("plugins"));
  const lists = [inClaude("plugins", "installed_plugins.json"), inClaude("settings.json")];
  return watchHost([...definitions, ...lists, ...files], onChange);
}
