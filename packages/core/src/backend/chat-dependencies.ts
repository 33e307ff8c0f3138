/*
 * Translates the backend's services into what conversations depend on. Repositories are passed on
 * as they are, while settings, people and prompt overrides are wrapped in functions that read the
 * present state. Events and changes flow the other way, from the conversation out to connections
 * and other computers.
 */
import type { ChatServiceDeps, Person } from "../agent/ports.ts";
import type { SessionRow } from "../sessions/session-row.ts";
import { worksInFolder } from "./chat/session-folder.ts";
import { sessionFolders } from "./chat/session-folders.ts";
import { sessionMedia } from "./chat/session-media.ts";
import { sharedFor } from "./chat/shared-for.ts";
import { toolServices } from "./chat/tool-services.ts";
import type { Services } from "./services.ts";
import { announceSession } from "./sessions/announce-session.ts";

/** Long enough for a turn to begin. */
const READ_ONCE_MS = 1_000;

/** All that conversations, and the tools that run in them, take from the rest of the backend. */
export function chatDependencies(services: Services): ChatServiceDeps {
  const { platform, sessions, blobs, artifacts, projects, files, checkpoints, settings } = services;
  const { memory } = services;
  const { env, logger } = platform;
  // Unset gives `NaN`, which isn't above 0, so the key is left out below, as it is for "0" or a
  // negative number. "250" is passed on as 250.
  const loopMinIntervalMs = Number(env.VELMORA_LOOP_MIN_INTERVAL_MS);
  return {
    repo: sessions,
    blobs,
    artifacts,
    projects,
    files,
    checkpoints,
    settings: () => settings.effective,
    promptOverrides: () => services.promptOverrides.current,
    models: services.withPeerModels(services.providers),
    limits: services.usageLimits,
    recordUsage: services.recordUsage,
    // Being `async`, it turns an error thrown by the account lookup into a rejection.
    person: async (userId) => personOf(services, userId),
    coop: services.coop,
    toolServices: toolServices(services),
    hooks: services.hooks,
    extensions: sharedFor(
      READ_ONCE_MS,
      ({ id, workspaceId }) => `${id} ${workspaceId}`,
      (session: SessionRow) =>
        services.extensionsFor(session.userId, worksInFolder(session) ? session.workspaceId : null),
    ),
    memory: {
      // What the session may access is worked out at each digest and not kept between turns.
      digest: async (session, request) => memory.digest(session, memory.access(session), request),
      turnEnded: (session) => memory.turnEnded(session),
    },
    media: sessionMedia(services),
    folders: sessionFolders(services),
    // The broadcast and the forwarding get the same number and event, so followers here and on
    // other computers can be told the same order.
    sessionEvent: (sessionId, seq, event) => {
      services.broadcasts.sessionEvent({ sessionId, seq, event });
      services.coopHost.forward(sessionId, seq, event);
    },
    sessionChanged: (summary) => announceSession(services, summary),
    warn: logger.error,
    finishCheck: env.VELMORA_FINISH_CHECK !== "off",
    ...(loopMinIntervalMs > 0 && { loopMinIntervalMs }),
  };
}

/** A conversation of before the first account has nobody's preferences. */
function personOf({ accounts, prefs }: Services, userId: string | null): Person {
  // Returns before the account lookup, which needs an id. Such a conversation has no name and
  // inherits its safeguards.
  if (userId === null) return { prefs: prefs.get(""), name: "", safeguards: "inherit" };
  const { name, safeguards } = accounts.get(userId);
  return { prefs: prefs.get(userId), name, safeguards };
}
