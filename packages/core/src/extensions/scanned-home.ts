/*
 * Presents a scan of a linked device's home folder as a home view. Folders, plugins and settings
 * are answered from the scan alone; the `reader` also asks the device for files that the scan
 * lacks, and remembers its answers for as long as the view lives.
 */
import type { HomeScan } from "@velmora/protocol/device-request";
import { NO_FILES } from "../prompts/instruction-files.ts";
import { settingsFrom } from "../workspaces/project/settings-text.ts";
import { homeRoots } from "./extension-roots.ts";
import type { HomeView } from "./home-view.ts";
import { claudeCodePlugins } from "./plugins/claude-code-plugins.ts";

export interface ScannedHomeOptions extends Pick<HomeView, "sameMachine" | "device"> {
  /** Asks the device for a file that the scan doesn't hold; null when it doesn't give it. */
  readonly read: (path: string) => Promise<string | null>;
}

/** A home folder on a linked device, of which a scan tells everything but single files. */
export function scannedHome(
  scan: HomeScan,
  { sameMachine, device, read }: ScannedHomeOptions,
): HomeView {
  const { home, sep, settings } = scan;
  const dirs = new Map(Object.entries(scan.dirs));
  const files = new Map(Object.entries(scan.files));
  const real = new Map(Object.entries(scan.real));
  // Holds promises rather than texts, so that two readers of the same path at the same time share
  // one request.
  const asked = new Map<string, Promise<string | null>>();

  const askOnce = (path: string) => {
    // A failed request becomes null and is kept like any other answer, so this view doesn't ask
    // again.
    const answer = asked.get(path) ?? read(path).catch(() => null);
    asked.set(path, answer);
    return answer;
  };
  // What the scan doesn't hold counts as an empty folder, a missing file or a path that is already
  // real; the device isn't asked.
  const fs: HomeView["fs"] = {
    sep,
    list: async (folder) => dirs.get(folder) ?? [],
    read: async (path) => files.get(path) ?? null,
    realpath: async (path) => real.get(path) ?? path,
  };
  return {
    home,
    fs,
    sameMachine,
    device,
    location: "home",
    reader: {
      ...NO_FILES,
      read: async (path) => (files.has(path) ? (files.get(path) ?? null) : askOnce(path)),
    },
    roots: (kind, claudeCode) => homeRoots({ folder: home, sep, claudeCode }, kind, true),
    claudeSettings: async () => settingsFrom(JSON.stringify(settings)),
    // The empty object matters: with undefined, `claudeCodePlugins` would look for a settings file
    // in `fs` instead.
    plugins: (switches) => claudeCodePlugins(home, switches, fs, settings?.enabledPlugins ?? {}),
  };
}
