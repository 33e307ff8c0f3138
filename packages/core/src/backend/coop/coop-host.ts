/*
 * Connects the host side of shared sessions to the backend: its relay, accounts, secret store,
 * guest handlers and logging. The host keeps these callbacks and calls them as guests come and go.
 */
import { CoopHost } from "../../coop/host/coop-host.ts";
import type { Services } from "../services.ts";
import { coopSecrets } from "./coop-secrets.ts";
import { updateHostView } from "./coop-views.ts";
import { guestHandlers } from "./guest-handlers.ts";
import { coopRelayUrl } from "./relay.ts";

/**
 * The platform, accounts and secrets must already be in services here, as they are read at once.
 * The session service and transport come separately in parts.
 */
export function coopHost(services: Services, parts: Pick<Services, "coop" | "coopTransport">) {
  const { platform, accounts } = services;
  const { logger } = platform;
  return new CoopHost({
    coop: parts.coop,
    transport: parts.coopTransport,
    relayUrl: () => coopRelayUrl(platform),
    // An empty name falls back to "Someone" too, not just a missing account.
    accountName: (userId) => accounts.list().find(({ id }) => id === userId)?.name || "Someone",
    keys: coopSecrets(services),
    guestHandlers: (guest, room) => guestHandlers(services, guest, room),
    keepAwake: (sessionIds) => platform.coopAwake?.(sessionIds),
    onServer: platform.surface === "web",
    // Nobody waits for this callback, so a failed update of the host's view is logged here instead
    // of being left unhandled.
    changed: (sessionId) => {
      parts.coop.sendPresence(sessionId);
      updateHostView(services, sessionId).catch((error) =>
        logger.error("telling the host of a shared session failed", error),
      );
    },
    log: (message, error) => logger.error(message, error),
  });
}

/** In the background: the relay may take its time to answer. */
export function resumeCoop({ coop, coopHost, platform }: Services): void {
  if (!coopHost.enabled()) return;
  coopHost
    .resume(coop.rooms.atRelay())
    .catch((error) => platform.logger.error("opening the shared sessions again failed", error));
}
