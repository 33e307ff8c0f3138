/*
 * Builds what finds and installs skills, commands and plugins, runs hooks and watches for changes.
 * Most parts hold on to `services` and look things up per call, while the hooks need the session
 * repository right away. The watch is started during the build, so whoever takes the backend down
 * has to call the function that it leaves behind.
 */
import { CommandHooks } from "../../agent/hooks/command-hooks.ts";
import type { HooksPort } from "../../agent/ports.ts";
import type { Extensions } from "../../extensions/find-extensions.ts";
import type { Area } from "../area.ts";
import { extensionsFor } from "../chat/person-extensions.ts";
import { type Homes, personHomes } from "../chat/person-homes.ts";
import { sessionHooks } from "../chat/session-hooks.ts";
import { watchExtensions } from "../extension-watch.ts";
import { pluginHandlers } from "../handlers/plugins.ts";
import { skillHandlers } from "../handlers/skills.ts";
import { slashHandlers } from "../handlers/slash.ts";
import { Installs } from "../installs.ts";
import type { Services } from "../services.ts";

export interface ExtensionServices {
  readonly homes: Homes;
  readonly installs: Installs;
  /** The skills, commands and agents of a person, and of the folder that they work in. */
  readonly extensionsFor: (
    userId: string | null,
    workspaceId: string | null,
    /** The computer that the person sits at, whose home folder counts without a folder. */
    deviceId?: string | null,
  ) => Promise<Extensions>;
  readonly hooks: HooksPort;
  /**
   * Ends the watch that the build has started.
   */
  readonly stopExtensionWatch: () => void;
}

export const extensions: Area = {
  build,
  handlers: [skillHandlers, pluginHandlers, slashHandlers],
};

function build(services: Services): ExtensionServices {
  const { platform, sessions, settings } = services;
  return {
    homes: personHomes(services),
    installs: new Installs(services),
    // Binds `services`, so callers pass just the person, the folder and, if they have it, the
    // computer.
    extensionsFor: (userId, workspaceId, deviceId) =>
      extensionsFor(services, userId, workspaceId, deviceId),
    hooks: new CommandHooks({
      repo: sessions,
      // Read per call, so hooks follow settings that change while the backend runs.
      settings: () => settings.effective,
      // Worked out for the session at hand, since the hooks that apply can differ from one session
      // to another.
      hookSet: (session) => sessionHooks(services, session),
      hookError: (sessionId, message) =>
        platform.logger.error(`hook failed in session ${sessionId}: ${message}`),
    }),
    stopExtensionWatch: watchExtensions(services),
  };
}
