import type { Services } from "../services.ts";
import { forgetParticipant } from "./forget-participant.ts";
import { keepCoopCopy } from "./save-copy.ts";

/** Leaves the host alone in a session. Nothing happens in one that isn't shared. */
export async function endCoop(services: Services, sessionId: string): Promise<void> {
  const { coop, coopHost, coopTracks } = services;
  if (!coop.rooms.get(sessionId)) return;
  const { guestsKeepCopy } = coop.settings(sessionId);
  await coopHost.close(sessionId);
  if (guestsKeepCopy) {
    for (const userId of coop.guestAccounts(sessionId)) {
      await keepCopyIfPossible(services, sessionId, userId);
    }
  }
  for (const guest of coop.end(sessionId)) await forgetParticipant(services, sessionId, guest);
  // Nobody sees them any more, and each keeps a copy of the folder.
  await coopTracks.closeMerged(sessionId);
}

/** A copy that can't be saved keeps nobody in the session. */
export async function keepCopyIfPossible(
  services: Services,
  sessionId: string,
  userId: string,
): Promise<void> {
  await keepCoopCopy(services, sessionId, userId).catch((error) =>
    services.platform.logger.error("saving a copy of a shared session failed", error),
  );
}
