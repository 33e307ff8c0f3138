import { type CoopState, peerModelRef } from "@velmora/protocol/coop";
import type { CoopHello, CoopWelcome } from "@velmora/protocol/coop-contract";
import type { RunEvent } from "@velmora/protocol/domain";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import type { Clock } from "../../clock.ts";
import type { CoopHostRoom } from "../../relay/coop-transport.ts";
import type { CoopService } from "../people/coop-service.ts";
import type { GuestLink } from "./guest-link.ts";
import type { RoomKeys } from "./room-keys.ts";
import { UploadQuota } from "./upload-quota.ts";

/** With the host. */
const MAX_PEOPLE = 4;
/** Anybody with the link can knock; the host sees so many at a time. */
const KNOCKS_SHOWN = 8;
/** Long enough for the last word to go out first. */
const TURN_AWAY_MS = 1_000;
const LEAVE_MS = 500;

export interface SharedRoomDeps {
  readonly coop: CoopService;
  readonly clock: Pick<Clock, "now" | "sleep">;
  readonly accountName: (userId: string) => string;
  /** Somebody knocked, came or went. */
  readonly changed: (sessionId: string) => void;
}

interface OpenRoom {
  readonly sessionId: string;
  readonly roomId: string;
  readonly relay: CoopHostRoom;
  readonly keys: RoomKeys;
}

/** One session's room at the relay: who waits at its door, and which guests are here. */
export class SharedRoom {
  readonly sessionId: string;
  readonly roomId: string;
  readonly relay: CoopHostRoom;
  readonly keys: RoomKeys;
  readonly uploads: UploadQuota;
  /** Known only to the process that made it. */
  inviteUrl: string | null = null;
  readonly #deps: SharedRoomDeps;
  readonly #links = new Set<GuestLink>();
  /** The newest connection of each person who waits, by key id. */
  readonly #knocks = new Map<string, GuestLink>();
  /** That of each guest who is here, by participant. */
  readonly #guests = new Map<string, GuestLink>();

  constructor({ sessionId, roomId, relay, keys }: OpenRoom, deps: SharedRoomDeps) {
    this.sessionId = sessionId;
    this.roomId = roomId;
    this.relay = relay;
    this.keys = keys;
    this.uploads = new UploadQuota(deps.clock.now);
    this.#deps = deps;
  }

  // ---- What the host sees ----

  get invite(): CoopState["invite"] {
    if (this.inviteUrl === null || !this.keys.inviteIsOpen) return null;
    return { url: this.inviteUrl, expiresAt: this.keys.inviteUntil };
  }

  get knocking(): CoopState["knocking"] {
    return [...this.#knocks.values()].slice(0, KNOCKS_SHOWN).map(({ keyId, hello, channel }) => ({
      id: keyId,
      name: hello?.name ?? "",
      fingerprint: [...channel.fingerprint],
    }));
  }

  guest(participantId: string): GuestLink | null {
    return this.#guests.get(participantId) ?? null;
  }

  // ---- How guests come and go ----

  connected(link: GuestLink): void {
    this.#links.add(link);
  }

  disconnected(link: GuestLink): void {
    this.#links.delete(link);
    if (this.#knocks.get(link.keyId) === link) this.#knocks.delete(link.keyId);
    if (this.#guests.get(link.participantId) === link) this.#guests.delete(link.participantId);
  }

  /** The link to the relay broke, or is there again: what was on its way is lost. */
  interrupted(): void {
    for (const link of this.#links) link.interrupted();
  }

  /** Guests are there again. One whose admission was lost on the way would never get their secret. */
  reconnected(): void {
    for (const guest of this.#guests.values()) this.#tellAdmitted(guest);
  }

  /** A guest who was let in before comes right in; anybody else waits for the host. */
  hello(link: GuestLink, said: CoopHello): CoopWelcome {
    if (link.stage !== "connected") throw appError("invalid_request", "Already said hello.");
    const { coop, accountName } = this.#deps;
    const session = coop.family.facts(this.sessionId);
    if (!session) throw appError("not_found", "That session is gone.");
    const { participantId, channel } = link;
    const hello = { ...said, name: onOneLine(said.name) || "Guest" };
    const welcome = {
      participantId,
      hostName: session.userId === null ? "The host" : accountName(session.userId),
      sessionId: session.id,
      title: session.title,
      mode: session.mode,
      fingerprint: [...channel.fingerprint],
    };

    const member = coop.participants.get(this.sessionId, participantId);
    if (member?.leftAt === null && member.peerKey === channel.remoteKey) {
      const { name, avatar } = hello;
      this.#enter(link, hello);
      coop.participants.update(this.sessionId, participantId, { name, avatar });
      this.#deps.changed(this.sessionId);
      const memberSecret = this.keys.memberSecret(participantId);
      return { ...welcome, admitted: true, ...(memberSecret && { memberSecret }) };
    }

    if (!this.keys.inviteIsOpen) {
      throw appError("forbidden", "This invite has expired: ask the host for a new link.");
    }
    link.hello = hello;
    link.stage = "knocking";
    this.#knocks.set(link.keyId, link);
    this.#deps.changed(this.sessionId);
    return { ...welcome, admitted: false };
  }

  async admit(knockId: string): Promise<void> {
    const link = this.#knock(knockId);
    this.#refuseWhenFull();
    const { participantId } = link;
    await this.keys.addMember(participantId);
    try {
      // They may have gone meanwhile, and somebody else may have taken the last place.
      const { hello } = this.#knock(knockId);
      this.#refuseWhenFull();
      if (this.#knocks.get(knockId) !== link || !hello) throw gone();
      this.#addPeer(link, hello);
    } catch (error) {
      this.keys.dropMember(participantId);
      throw error;
    }
    this.#tellAdmitted(link);
    this.#deps.changed(this.sessionId);
  }

  decline(knockId: string): void {
    const link = this.#knock(knockId);
    this.#knocks.delete(knockId);
    link.emit("gone", { reason: "declined", copy: false });
    this.#closeAfter(TURN_AWAY_MS, link);
    this.#deps.changed(this.sessionId);
  }

  /** The host removed the guest, who is told so. */
  removed(participantId: string): void {
    this.guest(participantId)?.emit("gone", { reason: "removed", copy: false });
    this.#forget(participantId, TURN_AWAY_MS);
  }

  /** The guest left, and still waits for the answer to that. */
  left({ participantId }: GuestLink): void {
    this.#forget(participantId, LEAVE_MS);
  }

  /** Tells everybody that co-op ended. They may read the session until their channel closes. */
  sayFarewell(copy: boolean): void {
    this.relay.setSecrets({ invite: null, members: [] });
    for (const guest of this.#guests.values()) {
      guest.farewell = this.#deps.coop.participant(this.sessionId, guest.participantId);
      guest.emit("gone", { reason: "ended", copy });
    }
    for (const { channel } of this.#knocks.values()) channel.close();
  }

  // ---- What guests hear ----

  forward(seq: number, event: RunEvent): void {
    for (const guest of this.#guests.values()) {
      // Also while nobody there looks: they may have to answer, and their sidebar shows the title.
      const isForAll = event.type === "pending" || event.type === "title";
      if (guest.subscribed || isForAll) guest.emit("session.event", { seq, event });
    }
  }

  forwardChild(sessionId: string, seq: number, event: RunEvent): void {
    for (const guest of this.#guests.values()) {
      if (guest.children.has(sessionId)) guest.emit("child.event", { sessionId, seq, event });
    }
  }

  #addPeer(link: GuestLink, hello: CoopHello): void {
    const { coop } = this.#deps;
    const { keyId, participantId, channel } = link;
    const ownModel = hello.models === "own" ? hello.model : null;
    const sharesModels = coop.settings(this.sessionId).shareModels;
    this.#enter(link, hello);
    coop.addPeer(this.sessionId, {
      ...{ id: participantId, peerKey: channel.remoteKey },
      ...{ name: hello.name, avatar: hello.avatar },
      models: ownModel === null && sharesModels ? "host" : "own",
      model: ownModel === null ? null : peerModelRef(keyId, ownModel),
    });
  }

  #tellAdmitted(link: GuestLink): void {
    const { participantId } = link;
    const memberSecret = this.keys.memberSecret(participantId);
    link.emit("admitted", { participantId, ...(memberSecret && { memberSecret }) });
  }

  #enter(link: GuestLink, hello: CoopHello): void {
    link.hello = hello;
    link.stage = "in";
    link.channel.letIn();
    this.#knocks.delete(link.keyId);
    this.#guests.set(link.participantId, link);
  }

  #forget(participantId: string, afterMs: number): void {
    this.keys.dropMember(participantId);
    this.#guests.delete(participantId);
    for (const link of this.#links) {
      if (link.participantId !== participantId) continue;
      link.stage = "gone";
      this.#closeAfter(afterMs, link);
    }
  }

  #knock(id: string): GuestLink {
    const link = this.#knocks.get(id);
    if (!link) throw gone();
    return link;
  }

  #refuseWhenFull(): void {
    if (this.#deps.coop.list(this.sessionId).length < MAX_PEOPLE) return;
    throw appError("invalid_request", "A co-op session has room for four people in all.");
  }

  #closeAfter(ms: number, { channel }: GuestLink): void {
    void this.#deps.clock.sleep(ms).then(() => channel.close());
  }
}

/** Models read it in a note of ours, whose next line it must not write. */
const onOneLine = (name: string) => name.replace(/\s+/g, " ").trim();

const gone = () => appError("not_found", "They’re no longer waiting.");
