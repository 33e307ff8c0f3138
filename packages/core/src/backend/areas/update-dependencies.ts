/*
 * Connects the automatic update to the backend: the settings say whether it is on, the chat tells
 * its activity and is held, connections hear announcements, and a file in the data folder
 * remembers the last attempt. The environment may override the pace.
 */
import { join } from "node:path";
import { systemClock } from "../../clock.ts";
import type { AutoUpdateDeps, UpdateSource } from "../../updates/auto-update.ts";
import { installMemory } from "../../updates/install-attempt.ts";
import type { BackendPlatform } from "../backend-platform.ts";
import { isAnyone } from "../clients/connection.ts";
import type { Services } from "../services.ts";

export function autoUpdateDependencies(services: Services, source: UpdateSource): AutoUpdateDeps {
  const { platform, settings, broadcasts } = services;
  return {
    source,
    enabled: () => settings.effective.server.autoUpdate,
    // `services.chat` is looked up at the call and not taken out above, so the chat needn't exist
    // yet when this runs.
    activity: () => services.chat.activity(),
    hold: (isHeld) => services.chat.setUpdating(isHeld),
    announce: (event) => broadcasts.emitWhere(isAnyone, "server.updating", event),
    log: (message) => platform.logger.info(message),
    memory: installMemory(join(platform.dataDir, "auto-update.json")),
    clock: systemClock,
    ...paceFrom(platform.env),
  };
}

/** What the environment doesn't tell, the update decides itself. */
function paceFrom(
  env: BackendPlatform["env"],
): Pick<AutoUpdateDeps, "intervalMs" | "watchMs" | "quietMs"> {
  const seconds = env.VELMORA_AUTO_UPDATE_CHECK_SECONDS;
  const watchMs = env.VELMORA_AUTO_UPDATE_WATCH_MS;
  // Keys without a value are left out, not set to undefined. For example, "5" seconds gives 30,000
  // ms, and "0" gives 60,000.
  return {
    ...(seconds && { intervalMs: Math.max(30, Number(seconds) || 60) * 1000 }),
    ...(watchMs && {
      watchMs: Math.max(20, Number(watchMs) || 3000),
      quietMs: Math.max(0, Number(env.VELMORA_AUTO_UPDATE_QUIET_MS) || 0),
    }),
  };
}
