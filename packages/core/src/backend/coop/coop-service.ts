/*
 * Connects the service that keeps the people of shared sessions to the backend's accounts, chat
 * events and open connections.
 */
import { CoopService } from "../../coop/people/coop-service.ts";
import type { Services } from "../services.ts";
import { notifyParticipants } from "./coop-views.ts";

export function coopService(services: Services): CoopService {
  const { database, accounts, platform } = services;
  return new CoopService({
    database,
    account: (userId) => accounts.list().find(({ id }) => id === userId) ?? null,
    emit: (sessionId, event) => services.chat.notify(sessionId, event),
    changed: (sessionId, userIds) => {
      notifyParticipants(services, sessionId, userIds).catch((error) =>
        platform.logger.error("telling the people in a shared session failed", error),
      );
    },
    watchers: (sessionId) => {
      // Someone with two windows on the session counts once, and connections without a sign-in are
      // left out.
      const watching = [...services.connections].filter((one) => one.subscriptions.has(sessionId));
      return new Set(watching.flatMap(({ auth }) => auth?.user.id ?? []));
    },
    // Looked up at each call, since the host is itself built with this service.
    peerOnline: (...guest) => services.coopHost.peerOnline(...guest),
  });
}
