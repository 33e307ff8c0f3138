import { type CoopState, makeInviteUrl, peerParticipant } from "@velmora/protocol/coop";
import type { RunEvent } from "@velmora/protocol/domain";
import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import type { PeerContract } from "@velmora/protocol/rpc/peer-contract";
import type { RpcClientInterface } from "@velmora/protocol/rpc/rpc-client";
import { type Clock, systemClock } from "../../clock.ts";
import { CoopError } from "../../relay/coop-error.ts";
import type { CoopTransport, PeerPort } from "../../relay/coop-transport.ts";
import type { CoopService } from "../people/coop-service.ts";
import type { RelayView } from "../people/coop-state.ts";
import { type GuestHandlers, GuestLink } from "./guest-link.ts";
import { hostTokenId, INVITE_TTL_MS, inviteId, type KeyStore, RoomKeys } from "./room-keys.ts";
import { SharedRoom } from "./shared-room.ts";

/** How long guests may still read a session that is no longer shared. */
const FAREWELL_MS = 5_000;
/** Before a relay that couldn't be reached at the start is tried again. */
const RETRY_MS = 60_000;
/** When the invite of a room ended to which nobody ever got a link. */
const NEVER_INVITED = 0;

export interface CoopHostDeps {
  readonly coop: CoopService;
  readonly transport: CoopTransport;
  /** Null while computers may not meet. */
  readonly relayUrl: () => string | null;
  readonly accountName: (userId: string) => string;
  readonly keys: KeyStore;
  /** Answers what one guest calls. */
  readonly guestHandlers: (guest: GuestLink, room: SharedRoom) => GuestHandlers;
  /** These sessions' guests may come at any time: the computer shouldn't sleep. */
  readonly keepAwake: (sessionIds: readonly string[]) => void;
  readonly onServer: boolean;
  /** Somebody knocked, came or went. */
  readonly changed: (sessionId: string) => void;
  readonly log: (message: string, error?: unknown) => void;
  readonly clock?: Pick<Clock, "now" | "sleep">;
}

interface RelayPlace {
  readonly relayUrl: string;
  readonly roomId: string;
  readonly hostToken: string;
}

interface StoredRoom extends RelayPlace {
  readonly invite: { readonly secret: string; readonly until: number };
}

/** Lets guests from other computers into the sessions that are shared here. */
export class CoopHost implements RelayView {
  readonly #deps: CoopHostDeps;
  readonly #clock: Pick<Clock, "now" | "sleep">;
  readonly #rooms = new Map<string, SharedRoom>();
  /** What opens, changes and closes a session's room, one after the other. */
  readonly #steps = new KeyedQueue<string>();
  readonly #stop = new AbortController();

  constructor(deps: CoopHostDeps) {
    this.#deps = deps;
    this.#clock = deps.clock ?? systemClock;
  }

  // ---- What the host does ----

  /** Opens the session's room at the relay: the one that it has, or a new one. */
  async open(sessionId: string): Promise<void> {
    await this.#steps.run(sessionId, () => this.#opened(sessionId));
  }

  /** Opens the rooms again that were open when the backend ended, as soon as the relay can be reached. */
  async resume(sessionIds: readonly string[]): Promise<void> {
    const { signal } = this.#stop;
    const log = (id: string, error: unknown) =>
      this.#deps.log(`couldn't open the co-op room of ${id}`, error);
    let closed = await this.#reopen(sessionIds, log);
    while (closed.length > 0) {
      await this.#clock.sleep(RETRY_MS, signal);
      if (signal.aborted) return;
      closed = await this.#reopen(closed, () => {});
    }
  }

  /** Makes a link to the session. The one before it lets nobody in any more. */
  makeInvite(sessionId: string): Promise<NonNullable<CoopState["invite"]>> {
    return this.#steps.run(sessionId, async () => {
      const { coop, accountName, onServer, changed } = this.#deps;
      const room = await this.#opened(sessionId);
      const secret = await room.keys.renewInvite();
      const expiresAt = room.keys.inviteUntil;
      coop.rooms.setRelay(sessionId, {
        inviteSecret: inviteId(sessionId),
        inviteExpiresAt: expiresAt,
      });
      const session = coop.family.facts(sessionId);
      const url = makeInviteUrl(room.roomId, secret, {
        hostName: session?.userId ? accountName(session.userId) : "Someone",
        title: session?.title || "Untitled",
        mode: session?.mode ?? "chat",
        ...(onServer && { on: "server" }),
      });
      room.inviteUrl = url;
      changed(sessionId);
      return { url, expiresAt };
    });
  }

  /** Lets somebody in who waits at the door, or turns them away. */
  admit(sessionId: string, knockId: string, allow: boolean): Promise<void> {
    return this.#steps.run(sessionId, async () => {
      const room = this.#rooms.get(sessionId);
      if (!room) throw appError("not_found", "They’re no longer waiting.");
      if (allow) await room.admit(knockId);
      else room.decline(knockId);
    });
  }

  /** To be called before co-op ends: guests are told, and the room goes. */
  close(sessionId: string): Promise<void> {
    return this.#steps.run(sessionId, async () => {
      const { coop, transport } = this.#deps;
      const room = this.#rooms.get(sessionId);
      // Co-op has to end even when its keys can't be read.
      const place = await this.#stored(sessionId).catch(() => null);
      room?.sayFarewell(coop.settings(sessionId).guestsKeepCopy);
      this.#rooms.delete(sessionId);
      if (room) this.#tellAwake();
      const stored = async () => place && this.#keysOf(sessionId, place);
      const keys = room ? room.keys : await stored().catch(() => null);
      keys?.forgetAll();
      // In the background: the relay may be out of reach.
      const leave = async () => {
        if (room) await this.#clock.sleep(FAREWELL_MS);
        await room?.relay.close();
        if (place) await transport.deleteRoom(place.relayUrl, place.roomId, place.hostToken);
      };
      leave().catch(() => {});
    });
  }

  /** The guest was removed, and can't come back by themselves. */
  removed(sessionId: string, participantId: string): void {
    this.#rooms.get(sessionId)?.removed(participantId);
  }

  /** Leaves the rooms, which stay: guests find the host away until the backend is there again. */
  async shutdown(): Promise<void> {
    this.#stop.abort();
    const rooms = [...this.#rooms.values()];
    this.#rooms.clear();
    for (const { keys } of rooms) keys.dispose();
    await Promise.allSettled(rooms.map(({ relay }) => relay.close()));
  }

  // ---- What the host sees ----

  enabled(): boolean {
    return this.#deps.relayUrl() !== null;
  }

  invite(sessionId: string): CoopState["invite"] {
    return this.#rooms.get(sessionId)?.invite ?? null;
  }

  knocking(sessionId: string): CoopState["knocking"] {
    return this.#rooms.get(sessionId)?.knocking ?? [];
  }

  /** Whoever was let in knew a room that is gone, and no link leads to another yet. */
  guestsNeedInvite(sessionId: string): boolean {
    const { rooms, participants } = this.#deps.coop;
    const isClosed = rooms.get(sessionId)?.inviteExpiresAt === NEVER_INVITED;
    return isClosed && participants.list(sessionId).some(({ kind }) => kind === "peer");
  }

  peerOnline(sessionId: string, participantId: string): boolean {
    return this.#guest(sessionId, participantId) !== null;
  }

  // ---- What guests hear, and what they bring ----

  /** To be called with every event of every session, in order. */
  forward(sessionId: string, seq: number, event: RunEvent): void {
    if (this.#rooms.size === 0) return;
    const room = this.#rooms.get(sessionId);
    if (room) room.forward(seq, event);
    else for (const other of this.#rooms.values()) other.forwardChild(sessionId, seq, event);
  }

  /** Calls the computer of the guest with this key; null while they aren't here. */
  peerOf(keyId: string): RpcClientInterface<typeof PeerContract> | null {
    return this.#byKey(keyId)?.peer ?? null;
  }

  peerName(keyId: string): string | null {
    return this.#byKey(keyId)?.hello?.name ?? null;
  }

  #guest(sessionId: string, participantId: string): GuestLink | null {
    return this.#rooms.get(sessionId)?.guest(participantId) ?? null;
  }

  #byKey(keyId: string): GuestLink | null {
    for (const sessionId of this.#rooms.keys()) {
      const guest = this.#guest(sessionId, peerParticipant(keyId));
      if (guest) return guest;
    }
    return null;
  }

  // ---- The room ----

  /** Answers the sessions whose room couldn't be opened. */
  async #reopen(
    sessionIds: readonly string[],
    failed: (sessionId: string, error: unknown) => void,
  ): Promise<string[]> {
    const closed: string[] = [];
    for (const id of sessionIds) {
      const reopen = async () => {
        // Co-op may have ended while the rooms before this one were opened.
        const isShared = this.#deps.coop.rooms.get(id) !== null;
        if (isShared && !this.#stop.signal.aborted) await this.#opened(id);
      };
      await this.#steps.run(id, reopen).catch((error) => {
        failed(id, error);
        closed.push(id);
      });
    }
    return closed;
  }

  async #opened(sessionId: string): Promise<SharedRoom> {
    const open = this.#rooms.get(sessionId);
    if (open) return open;
    const relayUrl = this.#deps.relayUrl();
    if (relayUrl === null) throw appError("unsupported", this.#noRelay());
    const stored = await this.#stored(sessionId);
    if (stored?.relayUrl === relayUrl) {
      try {
        return await this.#enter(sessionId, stored);
      } catch (error) {
        // The relay forgets rooms after a while. Then nobody can meet there, and a new one is needed.
        if (!(error instanceof CoopError && error.code === "not_found")) throw error;
        const room = await this.#enter(sessionId, await this.#create(sessionId, relayUrl, true));
        this.#deps.changed(sessionId);
        return room;
      }
    }
    return this.#enter(sessionId, await this.#create(sessionId, relayUrl));
  }

  async #stored(sessionId: string): Promise<StoredRoom | null> {
    const { coop, keys } = this.#deps;
    const room = coop.rooms.get(sessionId);
    if (!room?.relayUrl || !room.roomId || !room.hostTokenSecret || !room.inviteSecret) return null;
    const hostToken = await keys.get(room.hostTokenSecret);
    const secret = await keys.get(room.inviteSecret);
    if (!hostToken || !secret) return null;
    const { relayUrl, roomId, inviteExpiresAt } = room;
    return { relayUrl, roomId, hostToken, invite: { secret, until: inviteExpiresAt ?? 0 } };
  }

  /** @param replaces a room that is gone, to which people have links */
  async #create(sessionId: string, relayUrl: string, replaces = false): Promise<StoredRoom> {
    const { coop, transport, keys } = this.#deps;
    const { roomId, hostToken } = await transport.createRoom(relayUrl);
    const until = replaces ? NEVER_INVITED : this.#clock.now() + INVITE_TTL_MS;
    const invite = { secret: transport.newSecret(), until };
    await keys.set(hostTokenId(sessionId), hostToken);
    await keys.set(inviteId(sessionId), invite.secret);
    coop.start(sessionId);
    coop.rooms.setRelay(sessionId, {
      relayUrl,
      roomId,
      hostTokenSecret: hostTokenId(sessionId),
      inviteSecret: inviteId(sessionId),
      inviteExpiresAt: invite.until,
    });
    return { relayUrl, roomId, hostToken, invite };
  }

  async #enter(sessionId: string, place: StoredRoom): Promise<SharedRoom> {
    const { coop, transport, accountName, changed, log } = this.#deps;
    const { relayUrl, roomId, hostToken } = place;
    const owner = coop.family.facts(sessionId)?.userId ?? null;
    const keys = await this.#keysOf(sessionId, place);
    const secrets = keys.accepted;
    const relay = await transport
      .openHostRoom({ relayUrl, roomId, hostToken, secrets, owner })
      .catch((error) => {
        keys.dispose();
        throw error;
      });
    if (this.#stop.signal.aborted) {
      await relay.close();
      throw new Error("The backend is ending.");
    }
    const deps = { coop, clock: this.#clock, accountName, changed };
    const room = new SharedRoom({ sessionId, roomId, relay, keys }, deps);
    this.#rooms.set(sessionId, room);
    keys.onChange = (accepted) => relay.setSecrets(accepted);
    relay.onPeer((channel) => this.#arrived(room, channel));
    relay.onRelayState((state) => {
      room.interrupted();
      if (state === "connected") room.reconnected();
      if (state !== "closed" || this.#rooms.get(sessionId) !== room) return;
      log(`co-op room of ${sessionId} closed by the relay`);
      this.#rooms.delete(sessionId);
      keys.dispose();
      this.#tellAwake();
      coop.rooms.setRelay(sessionId, { inviteExpiresAt: NEVER_INVITED });
      changed(sessionId);
    });
    this.#tellAwake();
    return room;
  }

  async #keysOf(sessionId: string, { invite }: StoredRoom): Promise<RoomKeys> {
    const { coop, keys: store, transport } = this.#deps;
    const { newSecret } = transport;
    const keys = new RoomKeys(sessionId, invite, { store, clock: this.#clock, newSecret });
    const peers = coop.participants.list(sessionId).filter(({ kind }) => kind === "peer");
    await keys.load(peers.map(({ id }) => id));
    return keys;
  }

  /** Somebody knew one of the room's secrets. */
  #arrived(room: SharedRoom, channel: PeerPort): void {
    const { coop, guestHandlers, changed, log } = this.#deps;
    const { sessionId } = room;
    const link = new GuestLink({
      sessionId,
      channel,
      handlers: (guest) => guestHandlers(guest, room),
      place: (participantId) => coop.participant(sessionId, participantId),
      log,
    });
    room.connected(link);
    channel.onClose(() => {
      room.disconnected(link);
      if (!this.#stop.signal.aborted) changed(sessionId);
    });
  }

  #tellAwake(): void {
    this.#deps.keepAwake([...this.#rooms.keys()]);
  }

  #noRelay(): string {
    return this.#deps.onServer
      ? "An admin turned off invite links on this server: add teammates instead."
      : "Co-op between computers is switched off on this computer.";
  }
}
