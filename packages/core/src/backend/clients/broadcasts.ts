import type { ScreenLockStatus } from "@velmora/protocol/accounts";
import type { SessionSummary } from "@velmora/protocol/domain";
import type { AppContract } from "@velmora/protocol/rpc/contract";
import type { EventName, EventPayload } from "@velmora/protocol/rpc/jsonrpc";
import type { AuthInfo } from "../../accounts/account-service.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { Logger } from "../backend-platform.ts";
import { type Connection, isOf } from "./connection.ts";

/** Sent by `sessionChanged` alone, which asks who may see the session. */
type CheckedEvent = "sessions.changed";
type BroadcastEvent = Exclude<EventName<AppContract>, CheckedEvent>;
type Payload<Event extends EventName<AppContract>> = EventPayload<AppContract, Event>;

export interface BroadcastsDeps {
  readonly connections: Iterable<Connection>;
  /** The windows of this computer may show nothing now. */
  readonly isLocked: () => boolean;
  readonly sessionRow: (id: string) => Promise<SessionRow | undefined>;
  readonly canAccessSession: (session: SessionRow, connection: Connection) => Promise<boolean>;
  /** Closes what devices opened with a sign-in that has ended. */
  readonly closeLinks: (isEnded: (signInId: string, userId: string) => boolean) => void;
  readonly logger: Logger;
}

type SessionEvent = Payload<"session.event">;

/** Sends events to the clients that are signed in, as far as they concern them. */
export class Broadcasts {
  readonly #deps: BroadcastsDeps;

  constructor(deps: BroadcastsDeps) {
    this.#deps = deps;
  }

  emitWhere<Event extends BroadcastEvent>(
    pick: (connection: Connection) => boolean,
    event: Event,
    payload: Payload<Event>,
  ): void {
    for (const connection of this.#signedIn(pick)) connection.rpc.emit(event, payload);
  }

  emitToUser<Event extends BroadcastEvent>(
    userId: string,
    event: Event,
    payload: Payload<Event>,
  ): void {
    this.emitWhere(isOf(userId), event, payload);
  }

  /** To each with what they may see. */
  emitToEach<Event extends BroadcastEvent>(
    event: Event,
    pick: (connection: Connection) => boolean,
    payloadFor: (connection: Connection, auth: AuthInfo) => Payload<Event>,
  ): void {
    for (const connection of this.#signedIn(pick)) {
      const { auth } = connection;
      if (auth) connection.rpc.emit(event, payloadFor(connection, auth));
    }
  }

  /** Sends the summary to the person's clients. One that may not see the session is told it is gone. */
  sessionChanged(userId: string, summary: SessionSummary): void {
    const connections = this.#signedIn(isOf(userId));
    if (connections.length === 0) return;
    const stored = this.#deps.sessionRow(summary.id);
    for (const connection of connections) {
      this.#sendSession(connection, summary, stored).catch((error) =>
        this.#deps.logger.error("session access check failed", error),
      );
    }
  }

  /**
   * To those who follow the session. Who may was settled when they began to: this runs for every piece
   * of text. A locked window hears nothing.
   */
  sessionEvent(event: SessionEvent, pick: (connection: Connection) => boolean = () => true): void {
    const isLocked = this.#deps.isLocked();
    for (const connection of this.#deps.connections) {
      const { subscriptions, rpc, client } = connection;
      if (!subscriptions.has(event.sessionId) || (isLocked && !client.network)) continue;
      if (pick(connection)) rpc.emit("session.event", event);
    }
  }

  /**
   * To every client on this computer: the lock also holds those back who haven't signed in. Without a
   * lock, they look anew at the conversations that they follow, of which they may have missed a part.
   */
  lockChanged(status: ScreenLockStatus): void {
    for (const { client, rpc, subscriptions } of this.#deps.connections) {
      if (client.network) continue;
      rpc.emit("lock.changed", status);
      if (status.locked) continue;
      for (const sessionId of subscriptions) {
        rpc.emit("session.event", { sessionId, seq: 0, event: { type: "resync" } });
      }
    }
  }

  signOutWhere(pick: (connection: Connection) => boolean): void {
    for (const connection of this.#signedIn(pick)) connection.signedOut();
  }

  /** The sign-ins are deleted: whoever still uses one is signed out, and their devices' links close. */
  signInsEnded(isEnded: (signInId: string, userId: string) => boolean): void {
    this.signOutWhere(({ auth }) => auth !== null && endedBy(isEnded, auth));
    this.#deps.closeLinks(isEnded);
  }

  async #sendSession(
    connection: Connection,
    summary: SessionSummary,
    stored: ReturnType<BroadcastsDeps["sessionRow"]>,
  ): Promise<void> {
    const session = await stored;
    const visible = session && (await this.#deps.canAccessSession(session, connection));
    if (visible) connection.rpc.emit("sessions.changed", summary);
    else connection.rpc.emit("sessions.removed", { id: summary.id });
  }

  /** A copy: a client that is signed out or leaves meanwhile must not upset the round. */
  #signedIn(pick: (connection: Connection) => boolean = () => true): Connection[] {
    return [...this.#deps.connections].filter((one) => one.auth !== null && pick(one));
  }
}

function endedBy(
  isEnded: (signInId: string, userId: string) => boolean,
  { sessionId, user }: AuthInfo,
): boolean {
  return isEnded(sessionId, user.id);
}
