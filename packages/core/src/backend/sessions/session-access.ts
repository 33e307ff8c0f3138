import type { SessionSummary } from "@velmora/protocol/domain";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import type { CoopParticipant } from "../../agent/ports.ts";
import { coopAllows } from "../../coop/rules.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import { type Connection, isOf } from "../clients/connection.ts";
import { coopView } from "../coop/coop-views.ts";
import type { CallContext } from "../handler-family.ts";
import type { Services } from "../services.ts";
import { noConversation } from "./no-conversation.ts";

export interface SessionView {
  /** The session as this caller sees it. */
  readonly summary: SessionSummary;
  /** The caller's place in a shared session; null for the owner of one that isn't shared. */
  readonly as: CoopParticipant | null;
}

/** Who may see and change which conversation. */
export class SessionAccess {
  readonly #services: Services;

  constructor(services: Services) {
    this.#services = services;
  }

  async canAccessSession(session: SessionRow, connection: Connection): Promise<boolean> {
    const { accounts, coop, prefs, platform, sessions } = this.#services;
    const { auth } = connection;
    if (!auth) return false;
    const { user } = auth;
    if (session.userId !== user.id) return coop.participantOfUser(session.id, user.id) !== null;
    const parent = session.parentSessionId && (await sessions.getRow(session.parentSessionId));
    if (parent) return this.canAccessSession(parent, connection);
    if (platform.surface === "desktop") return true;
    const { originClient, remoteControl } = session.overrides;
    // Once that sign-in is gone, nobody else could ever open or delete the conversation.
    const isOrphan = originClient !== undefined && !accounts.isSignedIn(originClient);
    if (originClient === auth.sessionId || isOrphan) return true;
    return remoteControl !== false && prefs.get(user.id).remoteControl;
  }

  /** The caller's own conversation. */
  async sessionOrThrow(id: string, { connection }: CallContext): Promise<SessionSummary> {
    const session = await this.#services.sessions.getRow(id);
    if (!session || session.userId !== connection.auth?.user.id) throw noConversation();
    return this.#own(session, connection);
  }

  /** A conversation that is the caller's own, or that they are a guest of with the right to this. */
  async sessionFor(
    id: string,
    { connection }: CallContext,
    procedure: string,
  ): Promise<SessionView> {
    const { sessions, coop } = this.#services;
    const session = await sessions.getRow(id);
    const userId = connection.auth?.user.id;
    if (!session || userId === undefined) throw noConversation();
    if (session.userId === userId) {
      const summary = await this.#own(session, connection);
      return { summary, as: coop.isShared(id) ? coop.participantOfUser(id, userId) : null };
    }
    const as = coop.participantOfUser(id, userId);
    const summary = await sessions.get(id);
    // A guest who may not do this learns no more than a stranger.
    if (!as || !summary || !coopAllows(procedure, as.role)) throw noConversation();
    return { summary: await coopView(this.#services, summary, userId), as };
  }

  /** The caller's place in a conversation; its owner is the host, even while nobody shares it. */
  async placeFor(id: string, context: CallContext, procedure: string): Promise<CoopParticipant> {
    const { as } = await this.sessionFor(id, context, procedure);
    const userId = context.connection.auth?.user.id;
    const place = as ?? (userId ? this.#services.coop.participantOfUser(id, userId) : null);
    if (!place) throw noConversation();
    return place;
  }

  /**
   * The person's choice of what their other devices see has changed, for one session or for all: each
   * of their clients gets or loses what it may or may no longer see.
   */
  async syncRemoteAccess(userId: string, sessionId?: string): Promise<void> {
    const { sessions, broadcasts, connections } = this.#services;
    if (sessionId === undefined) {
      const all = await sessions.list({ userId, archived: "all", limit: 10_000 });
      for (const summary of all) {
        broadcasts.sessionChanged(userId, await coopView(this.#services, summary, userId));
      }
    }
    for (const connection of [...connections].filter(isOf(userId))) {
      const followed = [...connection.subscriptions];
      for (const id of sessionId === undefined
        ? followed
        : followed.filter((one) => one === sessionId)) {
        const session = await sessions.getRow(id);
        if (!session || (await this.canAccessSession(session, connection))) continue;
        connection.subscriptions.delete(id);
        connection.rpc.emit("sessions.removed", { id });
      }
    }
  }

  async #own(session: SessionRow, connection: Connection): Promise<SessionSummary> {
    if (!(await this.canAccessSession(session, connection))) {
      throw appError("not_found", "That conversation is unavailable on this device.");
    }
    const summary = await this.#services.sessions.get(session.id);
    if (!summary) throw noConversation();
    return summary;
  }
}
