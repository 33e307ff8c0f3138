import { claudeUserSettings } from "../workspaces/project/claude-user-settings.ts";
import { homeRoots } from "./extension-roots.ts";
import type { HomeView } from "./home-view.ts";
import { hostFs } from "./host-fs.ts";
import { claudeCodePlugins } from "./plugins/claude-code-plugins.ts";

/** A home folder on this machine. */
export function hostHome(
  home: string,
  { reader, sameMachine }: Pick<HomeView, "reader" | "sameMachine">,
): HomeView {
  const { sep } = hostFs;
  return {
    home,
    reader,
    sameMachine,
    location: "host",
    fs: hostFs,
    device: null,
    // The app's own folder there is the configuration folder, which is read for everybody.
    roots: (kind, claudeCode) => homeRoots({ folder: home, sep, claudeCode }, kind, false),
    claudeSettings: () => claudeUserSettings(hostFs, home),
    plugins: (switches) => claudeCodePlugins(home, switches, hostFs),
  };
}
