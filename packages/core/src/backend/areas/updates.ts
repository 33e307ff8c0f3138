import type { Area } from "../area.ts";
import type { BackendPlatform, ServerUpdates } from "../backend-platform.ts";
import type { Services } from "../services.ts";
import { type AutoUpdateDeps, autoUpdateDependencies } from "./update-dependencies.ts";

/** Both are null on a desktop, where the app's shell brings the updates. */
export interface UpdateServices {
  readonly serverUpdates: ServerUpdates | null;
  readonly autoUpdate: AutoUpdate | null;
}

/** Installs newer versions of a server when nobody is at work. */
export interface AutoUpdate {
  /** Looks for one soon, and then again and again. */
  start(): void;
  /** Looks at once: admins want it otherwise now. */
  poke(): void;
  stop(): void;
}

export const updates: Area = { build };

function build(services: Services): UpdateServices {
  const source = serverUpdates(services.platform);
  source?.useChannel(() => services.settings.effective.server.updateChannel);
  return {
    serverUpdates: source,
    autoUpdate: source && absentAutoUpdate(autoUpdateDependencies(services, source)),
  };
}

function serverUpdates({ serverUpdates, surface }: BackendPlatform): ServerUpdates | null {
  if (serverUpdates !== undefined) return serverUpdates;
  return surface === "web" ? absentServerUpdates : null;
}

const absentServerUpdates: ServerUpdates = { useChannel: () => {} };

/** Takes what the real one will be given. */
function absentAutoUpdate(_deps: AutoUpdateDeps): AutoUpdate {
  return { start: () => {}, poke: () => {}, stop: () => {} };
}
