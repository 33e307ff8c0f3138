import { type ParticipantId, peerParticipant } from "@velmora/protocol/coop";
import { CoopContract, type CoopHello } from "@velmora/protocol/coop-contract";
import { appError, type EventName, type EventPayload } from "@velmora/protocol/rpc/jsonrpc";
import { PeerContract } from "@velmora/protocol/rpc/peer-contract";
import { createRpcClient, type RpcClientInterface } from "@velmora/protocol/rpc/rpc-client";
import { type RpcHandlers, type RpcServerHandle, serveRpc } from "@velmora/protocol/rpc/serve-rpc";
import type { CoopParticipant } from "../../agent/ports.ts";
import { Listeners } from "../../listeners.ts";
import type { PeerPort } from "../../relay/coop-transport.ts";
import { keyIdOf } from "../lanes/key-id.ts";
import { lanes } from "../lanes/lanes.ts";
import { gated } from "./gated.ts";

export type GuestHandlers = RpcHandlers<typeof CoopContract>;

export interface GuestLinkDeps {
  readonly sessionId: string;
  readonly channel: PeerPort;
  readonly handlers: (guest: GuestLink) => GuestHandlers;
  /** The guest's place in the session now; null once they have left. */
  readonly place: (participantId: string) => CoopParticipant | null;
  readonly log: (message: string, error: unknown) => void;
}

/** How far a guest has come. Nobody who is gone gets any further on the same connection. */
type Stage = "connected" | "knocking" | "in" | "gone";

/** One connection of a guest's computer, from its handshake until it closes. */
export class GuestLink {
  readonly sessionId: string;
  readonly keyId: string;
  readonly participantId: ParticipantId;
  readonly channel: PeerPort;
  /** Calls the guest's own backend. */
  readonly peer: RpcClientInterface<typeof PeerContract>;
  stage: Stage = "connected";
  /** What the guest told of themselves. */
  hello: CoopHello | null = null;
  /** Whether they follow the session. */
  subscribed = false;
  /** The sub-agents and tracks that they follow. */
  readonly children = new Set<string>();
  /** The place that they had when co-op ended; with it they may still read the session for a moment. */
  farewell: CoopParticipant | null = null;
  readonly #server: RpcServerHandle<typeof CoopContract>;
  readonly #place: GuestLinkDeps["place"];
  readonly #gaps = new Listeners<void>();

  constructor({ sessionId, channel, handlers, place, log }: GuestLinkDeps) {
    this.sessionId = sessionId;
    this.channel = channel;
    this.keyId = keyIdOf(channel.remoteKey);
    this.participantId = peerParticipant(this.keyId);
    this.#place = place;
    const { coop, peer } = lanes(channel);
    const onClose = (handler: () => void) => this.#gaps.add(handler);
    this.peer = createRpcClient(PeerContract, { ...peer, onClose });
    this.#server = serveRpc({
      contract: CoopContract,
      handlers: handlers(this),
      transport: gated(coop),
      context: {},
      onUnexpectedError: (procedure, error) => log(`co-op call ${procedure} failed`, error),
    });
    channel.onClose(() => {
      this.stage = "gone";
      this.#server.close();
      this.peer.close();
    });
  }

  /** Ends the calls to the guest's computer, whose answers may be lost. */
  interrupted(): void {
    this.#gaps.tell();
  }

  /** The guest as the host knows them now; refuses everybody who isn't in. */
  present(): CoopParticipant {
    if (this.farewell) return this.farewell;
    if (this.stage !== "in" && this.stage !== "gone") {
      throw appError("forbidden", "The host hasn’t let you in yet.");
    }
    const place = this.stage === "in" ? this.#place(this.participantId) : null;
    if (!place) throw appError("not_found", "You’re no longer in this session.");
    return place;
  }

  /** The same for what nobody can do after the end. */
  active(): CoopParticipant {
    const place = this.present();
    if (this.farewell) throw appError("forbidden", "Co-op ended for this session.");
    return place;
  }

  /** The same for what only those can do who take part. */
  takingPart(): CoopParticipant {
    const place = this.active();
    if (place.role === "viewer") throw appError("forbidden", "You’re watching this session.");
    return place;
  }

  emit<Name extends EventName<typeof CoopContract>>(
    event: Name,
    payload: EventPayload<typeof CoopContract, Name>,
  ): void {
    this.#server.emit(event, payload);
  }
}
