import { accountParticipant } from "@velmora/protocol/coop";
import type { Services } from "../services.ts";
import { forgetParticipant } from "./forget-participant.ts";

/** Takes an account that is being deleted out of the sessions of others, here and on other computers. */
export async function leaveSharedSessions(services: Services, userId: string): Promise<void> {
  const { coop, coopGateway } = services;
  for (const sessionId of coop.joinedBy(userId)) {
    const left = coop.remove(sessionId, accountParticipant(userId));
    if (left) await forgetParticipant(services, sessionId, left);
  }
  await coopGateway.forgetAllOf(userId);
}
