import {
  type Extensions,
  findExtensions,
  type InstalledPlugins,
} from "../../extensions/find-extensions.ts";
import type { HomeView } from "../../extensions/home-view.ts";
import type { Services } from "../services.ts";
import { openFolder } from "./session-folder.ts";

/** What a person can use in a folder or, without one, at a device. */
export async function extensionsFor(
  services: Services,
  userId: string | null,
  workspaceId: string | null,
  deviceId: string | null = null,
): Promise<Extensions> {
  const { homes, settings, platform } = services;
  // People go on without a folder that can't be reached.
  const folder = await openFolder(services, { userId, workspaceId }).catch(() => null);
  const home = await homes.homeFor(userId, folder, deviceId);
  return findExtensions({
    folder,
    home,
    plugins: await installedPlugins(services, userId, home),
    configDir: platform.configDir,
    claudeCode: settings.effective.compat.claudeCode,
    warn: (message) => {
      const known = warnings.get(services) ?? new Set();
      if (!known.has(message)) platform.logger.error(message);
      warnings.set(services, known.add(message));
    },
  });
}

/** What was logged already: definitions are looked up several times a turn. */
const warnings = new WeakMap<Services, Set<string>>();

export async function installedPlugins(
  { settings, prefs, installs }: Services,
  userId: string | null,
  home: HomeView | null,
): Promise<InstalledPlugins> {
  const { enabledPlugins, compat } = settings.effective;
  const own = await installs.plugins(enabledPlugins);
  if (!home || !compat.claudeCode) return { own, home: [] };
  const personal = home.device && userId !== null ? prefs.get(userId).plugins.enabled : {};
  const found = await home.plugins({ ...enabledPlugins, ...personal });
  return { own, home: found.filter(({ id }) => !own.some((plugin) => plugin.id === id)) };
}
