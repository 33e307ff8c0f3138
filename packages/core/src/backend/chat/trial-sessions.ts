import { onTestFinished } from "vitest";
import type { NewSession } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { BackendPlatform } from "../backend-platform.ts";
import { trialServices } from "../trial-services.ts";

/** For tests: a backend with one person, who has a window open and may have sessions. */
export async function trialSessions(platform: Partial<BackendPlatform> = {}) {
  const { services, errors, signUp, connect, end } = await trialServices(platform);
  onTestFinished(end);
  const token = await signUp("ada");
  const { connection, events } = connect({ token });
  if (!connection.auth) throw new Error("Ada isn’t signed in.");
  const userId = connection.auth.user.id;
  return {
    services,
    errors,
    userId,
    /** Opens a window of the desktop app on another of her computers. */
    connect: (deviceId: string) =>
      connect({ token, client: { clientKind: "desktop", deviceId } }).connection,
    /** The names of the events that her window got. */
    heard: () => events.map(({ name }) => name),
    session: async (given: Partial<NewSession> = {}): Promise<SessionRow> => {
      const { sessions } = services;
      const { id } = await sessions.create({ mode: "chat", title: "", userId, ...given });
      const row = await sessions.getRow(id);
      if (!row) throw new Error("The session wasn’t stored.");
      return row;
    },
  };
}
