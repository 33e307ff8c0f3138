import type { SessionSummary } from "@velmora/protocol/domain";
import { coopView } from "../coop/coop-views.ts";
import type { Services } from "../services.ts";

/** Shows a session that has changed to the people who have it in their lists, in the background. */
export function announceSession(services: Services, summary: SessionSummary): void {
  sendToAll(services, summary).catch((error) =>
    services.platform.logger.error("session update broadcast failed", error),
  );
}

async function sendToAll(services: Services, summary: SessionSummary): Promise<void> {
  const { sessions, coop, broadcasts } = services;
  const session = await sessions.getRow(summary.id);
  if (!session) return;
  const { userId, parentSessionId, overrides } = session;

  if (parentSessionId !== null) {
    // Lists don't show sub-agents.
    if (!overrides.sideChat || userId === null) return;
    broadcasts.emitToUser(userId, "sideChats.changed", { sessionId: parentSessionId });
    return;
  }
  const guests = coop.guestAccounts(session.id);
  for (const id of userId === null ? guests : [userId, ...guests]) {
    broadcasts.sessionChanged(id, await coopView(services, summary, id));
  }
}
