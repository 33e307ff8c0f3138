import type { CoopParticipant } from "../../agent/ports.ts";
import type { Services } from "../services.ts";
import { notifyParticipants } from "./coop-views.ts";

/** Takes from somebody who has left a session, or was removed, what they still had of it. */
export async function forgetParticipant(
  services: Services,
  sessionId: string,
  { id, userId }: Pick<CoopParticipant, "id" | "userId">,
): Promise<void> {
  await services.chat.forgetParticipant(sessionId, id);
  if (userId === null) {
    services.coopHost.removed(sessionId, id);
    return;
  }
  services.blobAccess.forget(userId);
  await notifyParticipants(services, sessionId, [userId]);
}
