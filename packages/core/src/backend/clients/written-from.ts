import type { Services } from "../services.ts";
import type { Connection } from "./connection.ts";

/**
 * The devices that people last wrote to their sessions from, as long as the backend runs: what an
 * agent does on a person's own computer happens where they are.
 */
export class WrittenFrom {
  readonly #services: Pick<Services, "sessions">;
  readonly #inSession = new Map<string, string>();
  readonly #anywhere = new Map<string, string>();

  constructor(services: Pick<Services, "sessions">) {
    this.#services = services;
  }

  inSession(sessionId: string): string | undefined {
    return this.#inSession.get(sessionId);
  }

  anywhere(userId: string): string | undefined {
    return this.#anywhere.get(userId);
  }

  async heard(sessionId: string, { auth, client, deviceId }: Connection): Promise<void> {
    const clientKind = auth?.clientKind ?? client.clientKind;
    const lendsItself = clientKind === "desktop" || clientKind === "extension";
    if (!lendsItself || deviceId === null) return;
    this.#inSession.set(sessionId, deviceId);
    const session = await this.#services.sessions.getRow(sessionId);
    // A guest's device does nothing for the person whose session it is.
    if (session?.userId && session.userId === auth?.user.id) {
      this.#anywhere.set(session.userId, deviceId);
    }
  }
}
