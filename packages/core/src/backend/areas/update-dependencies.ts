import { join } from "node:path";
import type { AppContract } from "@velmora/protocol/rpc/contract";
import type { EventPayload } from "@velmora/protocol/rpc/jsonrpc";
import { type InstallMemory, installMemory } from "../../updates/install-attempt.ts";
import type { BackendPlatform, ServerUpdates } from "../backend-platform.ts";
import { isAnyone } from "../clients/connection.ts";
import type { Services } from "../services.ts";

/** What a server that updates itself takes from the rest of the backend. */
export interface AutoUpdateDeps extends Pace {
  readonly source: ServerUpdates;
  /** Whether admins want it. */
  readonly enabled: () => boolean;
  /** What a restart would cut off. */
  readonly activity: () => { readonly turns: number; readonly background: number };
  /** Keeps new turns from starting, until it is told false. */
  readonly hold: (isHeld: boolean) => void;
  /** An installation has begun, or isn't coming after all. */
  readonly announce: (event: EventPayload<AppContract, "server.updating">) => void;
  readonly log: (message: string) => void;
  readonly memory: InstallMemory;
}

/** What is absent here, the update decides itself. */
interface Pace {
  /** Between two looks for a newer version. */
  readonly intervalMs?: number;
  /** Between two looks at a download or an installation. */
  readonly watchMs?: number;
  /** How long nothing may run before an installation. */
  readonly quietMs?: number;
}

export function autoUpdateDependencies(services: Services, source: ServerUpdates): AutoUpdateDeps {
  const { platform, settings, broadcasts } = services;
  return {
    source,
    enabled: () => settings.effective.server.autoUpdate,
    activity: () => services.chat.activity(),
    hold: (isHeld) => services.chat.setUpdating(isHeld),
    announce: (event) => broadcasts.emitWhere(isAnyone, "server.updating", event),
    log: (message) => platform.logger.info(message),
    memory: installMemory(join(platform.dataDir, "auto-update.json")),
    ...paceFrom(platform.env),
  };
}

function paceFrom(env: BackendPlatform["env"]): Pace {
  const seconds = env.VELMORA_AUTO_UPDATE_CHECK_SECONDS;
  const watchMs = env.VELMORA_AUTO_UPDATE_WATCH_MS;
  return {
    ...(seconds && { intervalMs: Math.max(30, Number(seconds) || 60) * 1000 }),
    ...(watchMs && {
      watchMs: Math.max(20, Number(watchMs) || 3000),
      quietMs: Math.max(0, Number(env.VELMORA_AUTO_UPDATE_QUIET_MS) || 0),
    }),
  };
}
