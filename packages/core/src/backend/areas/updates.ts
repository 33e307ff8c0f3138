/*
 * Decides whether this backend has updates of its own, and if so builds the automatic update on
 * the same source that the handlers' service exposes. Without a source both services are null.
 */
import { systemClock } from "../../clock.ts";
import { AutoUpdate } from "../../updates/auto-update.ts";
import { type ServerUpdates, serverUpdatesFromEnv } from "../../updates/server-updates.ts";
import type { Area } from "../area.ts";
import { serverUpdateHandlers } from "../handlers/server-updates.ts";
import type { Services } from "../services.ts";
import { autoUpdateDependencies } from "./update-dependencies.ts";

/** Both are null on a desktop, where the app's shell brings the updates. */
export interface UpdateServices {
  readonly serverUpdates: ServerUpdates | null;
  readonly autoUpdate: AutoUpdate | null;
}

export const updates: Area = { build, handlers: [serverUpdateHandlers] };

function build(services: Services): UpdateServices {
  const source = serverUpdates(services);
  // Given as a function, so the source can follow the setting when an admin changes the channel.
  source?.useChannel(() => services.settings.effective.server.updateChannel);
  return {
    serverUpdates: source,
    autoUpdate: source && new AutoUpdate(autoUpdateDependencies(services, source)),
  };
}

function serverUpdates({ platform, fetch }: Services): ServerUpdates | null {
  const { serverUpdates, surface, env } = platform;
  // Compared with undefined because null is an answer as well: it means no updates, even on a
  // server.
  if (serverUpdates !== undefined) return serverUpdates;
  return surface === "web" ? serverUpdatesFromEnv(env, { fetch, clock: systemClock }) : null;
}
