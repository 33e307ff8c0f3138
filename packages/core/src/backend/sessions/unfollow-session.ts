import type { Connection } from "../clients/connection.ts";
import type { Services } from "../services.ts";

/** Lets clients no longer follow a session, nor what it started: its sub-agents, tracks and side chats. */
export function unfollowSession(
  { connections, coop }: Pick<Services, "connections" | "coop">,
  sessionId: string,
  pick: (connection: Connection) => boolean = () => true,
): void {
  for (const { subscriptions } of [...connections].filter(pick)) {
    for (const id of [...subscriptions]) {
      if (id === sessionId || coop.rootOf(id) === sessionId) subscriptions.delete(id);
    }
  }
}
