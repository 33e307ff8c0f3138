/*
 * Keeps the set of open connections and builds what sends events to them and decides who may see a
 * session. The same set goes to the broadcasts and to the other services, so a connection that is
 * added or removed counts for both at once.
 */
import type { Area } from "../area.ts";
import { Broadcasts } from "../clients/broadcasts.ts";
import type { Connection } from "../clients/connection.ts";
import { ModelBroadcasts } from "../clients/model-broadcasts.ts";
import { appHandlers } from "../handlers/app.ts";
import { authHandlers } from "../handlers/auth.ts";
import type { Services } from "../services.ts";
import { SessionAccess } from "../sessions/session-access.ts";

export interface ClientServices {
  /** Those that are open now; `connect-client` alone adds and removes. */
  readonly connections: Set<Connection>;
  readonly broadcasts: Broadcasts;
  readonly modelBroadcasts: ModelBroadcasts;
  readonly sessionAccess: SessionAccess;
}

export const clients: Area = { build, handlers: [appHandlers, authHandlers] };

function build(services: Services): ClientServices {
  const connections = new Set<Connection>();
  const sessionAccess = new SessionAccess(services);
  const broadcasts = new Broadcasts({
    connections,
    // This and the callbacks below look their service up when they run, so each answer is the
    // current one.
    isLocked: () => services.screenLock.locked,
    sessionRow: (id) => services.sessions.getRow(id),
    // Called through the instance made above, since `services` gets it just after this function
    // has returned.
    canAccessSession: (session, connection) => sessionAccess.canAccessSession(session, connection),
    closeLinks: (isEnded) => services.deviceLinks.closeSignedOut(isEnded),
    logger: services.platform.logger,
  });
  const modelBroadcasts = new ModelBroadcasts(services);
  return { connections, broadcasts, modelBroadcasts, sessionAccess };
}
