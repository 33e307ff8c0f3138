import type { HookSet } from "../../agent/hooks/command-hooks.ts";
import { hostFs } from "../../extensions/host-fs.ts";
import { pluginHooks } from "../../extensions/plugins/plugin-hooks.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { Services } from "../services.ts";
import { installedPlugins } from "./person-extensions.ts";
import { isOnThisMachine } from "./person-homes.ts";
import { worksInFolder } from "./session-folder.ts";

/** The commands that people, admins, plugins and the folder hang on the moments of a session's turns. */
export async function sessionHooks(
  services: Services,
  session: SessionRow,
): Promise<HookSet | null> {
  if (!worksInFolder(session)) return null;
  const { workspaces, homes, settings, projectSettings } = services;
  const { userId, workspaceId } = session;
  const workspace = await workspaces.open(userId, workspaceId);
  const home = await homes.homeFor(userId, workspace);
  const plugins = await installedPlugins(services, userId, home);
  const { hooks, compat } = settings.effective;
  // Commands run in the folder, so those of this machine may only run here.
  const isHere = isOnThisMachine(workspace);
  const configs = [
    ...(await homes.ownerClaudeSettings(home)).hooks,
    ...(isHere ? await pluginHooks(plugins.own, hostFs) : []),
    ...(home?.sameMachine ? await pluginHooks(plugins.home, home.fs) : []),
    ...(isHere && Object.keys(hooks).length > 0 ? [hooks] : []),
    ...(await projectSettings.hooks(workspace, compat.claudeCode)),
  ];
  return configs.length > 0 ? { workspace, configs } : null;
}
