import {
  accountParticipant,
  type CoopSettings,
  type CoopSettingsPatch,
  type ModelsChoice,
  type Participant,
  parsePeerModelRef,
  peerParticipant,
} from "@velmora/protocol/coop";
import type { RunEvent } from "@velmora/protocol/domain";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import type { CoopParticipant, CoopPort } from "../../agent/ports.ts";
import type { Database } from "../../store/database.ts";
import { type CoopRoom, CoopRooms } from "./coop-rooms.ts";
import {
  type GuestRole,
  type NewParticipant,
  type OwnView,
  ParticipantRepo,
  type ParticipantRow,
} from "./participant-repo.ts";
import { type SessionFacts, SessionFamily } from "./session-family.ts";
import { type SharedUse, sharedCapProblem, sharedUseToday } from "./shared-use.ts";

export const TYPING_EVERY_MS = 2_000;

interface Account extends Pick<Participant, "name" | "avatar"> {
  readonly disabled?: boolean;
}

export interface CoopServiceDeps {
  readonly database: Database;
  /** Null when there is no such account. */
  readonly account: (userId: string) => Account | null;
  /** Sends an event of the session to all who follow it. */
  readonly emit: (sessionId: string, event: RunEvent) => void;
  /** These accounts see the session in another way now, or no more. */
  readonly changed: (sessionId: string, userIds: readonly string[]) => void;
  /** The accounts that have the session open. */
  readonly watchers: (sessionId: string) => ReadonlySet<string>;
  /** Whether a guest from another computer is connected. */
  readonly peerOnline: (sessionId: string, participantId: string) => boolean;
  readonly now?: () => number;
}

export type Peer = Pick<NewParticipant, "id" | "name" | "avatar" | "models" | "model"> & {
  readonly peerKey: string;
};

/** Which sessions are shared, with whom, and what each of them may do. */
export class CoopService implements CoopPort {
  readonly participants: ParticipantRepo;
  readonly rooms: CoopRooms;
  readonly family: SessionFamily;
  readonly #deps: CoopServiceDeps;
  readonly #now: () => number;
  /** When people were last said to be typing, by session and participant. */
  readonly #typing = new Map<string, number>();

  constructor(deps: CoopServiceDeps) {
    const { database, now = Date.now } = deps;
    this.#deps = deps;
    this.#now = now;
    this.participants = new ParticipantRepo(database, now);
    this.rooms = new CoopRooms(database, now);
    this.family = new SessionFamily(database);
  }

  // ---- Whether and how a session is shared ----

  rootOf(sessionId: string): string {
    return this.family.rootOf(sessionId);
  }

  isShared(sessionId: string): boolean {
    return this.rooms.get(this.rootOf(sessionId)) !== null;
  }

  /** Of the shared session itself, not of what it started. */
  settings(sessionId: string): CoopSettings {
    return this.rooms.settings(sessionId);
  }

  start(sessionId: string): CoopRoom | null {
    this.rooms.open(sessionId);
    return this.rooms.get(sessionId);
  }

  changeSettings(sessionId: string, patch: CoopSettingsPatch): void {
    this.rooms.changeSettings(sessionId, patch);
    this.sendPresence(sessionId);
  }

  /** Everybody but the host leaves. Answers who was in. */
  end(sessionId: string): ParticipantRow[] {
    const guests = this.participants.list(sessionId);
    this.participants.removeAll(sessionId);
    this.rooms.end(sessionId);
    this.#deps.changed(
      sessionId,
      guests.flatMap(({ userId }) => userId ?? []),
    );
    // No room is open any more, for which `sendPresence` would look.
    this.#deps.emit(sessionId, { type: "presence", participants: [] });
    return guests;
  }

  // ---- Who takes part ----

  /** The host first. */
  list(sessionId: string): Participant[] {
    const root = this.family.facts(this.rootOf(sessionId));
    if (!root) return [];
    const watchers = this.#deps.watchers(root.id);
    const guests = this.participants.list(root.id).map(
      (guest): Participant => ({
        ...{ id: guest.id, kind: guest.kind, name: guest.name, avatar: guest.avatar },
        ...{ role: guest.role, models: guest.models, model: guest.model, trusted: guest.trusted },
        online: guest.userId
          ? watchers.has(guest.userId)
          : this.#deps.peerOnline(root.id, guest.id),
        joinedAt: guest.joinedAt,
      }),
    );
    const host = this.#host(root);
    if (!host?.userId) return guests;
    const { id, kind, name, role, models, model, trusted } = host;
    const avatar = this.#deps.account(host.userId)?.avatar ?? null;
    const online = watchers.has(host.userId);
    const first = { id, kind, name, avatar, role, models, model, trusted, online };
    return [{ ...first, joinedAt: root.createdAt }, ...guests];
  }

  participant(sessionId: string, participantId: string): CoopParticipant | null {
    const rootId = this.rootOf(sessionId);
    const root = this.family.facts(rootId);
    // What a disabled person shares is closed until they are back.
    if (!root || (root.userId !== null && this.#deps.account(root.userId)?.disabled)) return null;
    const host = this.#host(root);
    if (host?.id === participantId) return host;
    const guest = this.participants.get(rootId, participantId);
    return guest && guest.leftAt === null ? placeOf(guest) : null;
  }

  /**
   * The account's place in the session, or in the one that started it; null once it has left. Guests
   * have none in the host's side chats.
   */
  participantOfUser(sessionId: string, userId: string): CoopParticipant | null {
    const place = this.participant(sessionId, accountParticipant(userId));
    return place?.role !== "host" && this.family.isPrivate(sessionId) ? null : place;
  }

  /** The accounts that are guests in the session now, in the order in which they joined. */
  guestAccounts(sessionId: string): readonly string[] {
    return this.participants.list(sessionId).flatMap(({ userId }) => userId ?? []);
  }

  /** The sessions in which the account is a guest now. */
  joinedBy(userId: string): readonly string[] {
    return this.participants.ofUser(userId).map(({ sessionId }) => sessionId);
  }

  ownView(sessionId: string, userId: string): OwnView | null {
    const row = this.participants.get(this.rootOf(sessionId), accountParticipant(userId));
    return row && row.leftAt === null ? row : null;
  }

  changeOwnView(sessionId: string, userId: string, change: Partial<OwnView>): void {
    this.participants.update(this.rootOf(sessionId), accountParticipant(userId), change);
  }

  /** Fails when there is no such account. */
  addAccount(sessionId: string, userId: string, role: GuestRole): void {
    const account = this.#deps.account(userId);
    if (!account) throw appError("not_found", "That account doesn’t exist.");
    const models = this.settings(sessionId).shareModels ? "host" : "own";
    const { name, avatar } = account;
    const id = accountParticipant(userId);
    this.participants.add({ sessionId, id, kind: "account", userId, name, avatar, role, models });
    this.#deps.changed(sessionId, [userId]);
    this.sendPresence(sessionId);
  }

  /** Lets in a guest from another computer. */
  addPeer(sessionId: string, peer: Peer): void {
    this.participants.add({ ...peer, sessionId, kind: "peer", role: "editor" });
    this.sendPresence(sessionId);
  }

  setRole(sessionId: string, participantId: string, role: GuestRole): void {
    const change = role === "viewer" ? { role, trusted: false } : { role };
    this.participants.update(sessionId, participantId, change);
    this.sendPresence(sessionId);
  }

  setTrusted(sessionId: string, participantId: string, trusted: boolean): void {
    this.participants.update(sessionId, participantId, { trusted });
    this.sendPresence(sessionId);
  }

  /** Chooses whose models answer a guest; fails with the reason why they can't. */
  setModels(
    sessionId: string,
    participantId: string,
    models: ModelsChoice,
    model: string | null,
  ): void {
    if (models === "host" && !this.settings(sessionId).shareModels) {
      throw appError("invalid_request", "The host doesn’t share their models in this session.");
    }
    const peer = model === null ? null : parsePeerModelRef(model);
    const isTheirs = models === "own" && peer && peerParticipant(peer.keyId) === participantId;
    if (peer && !isTheirs) throw appError("invalid_request", "That model isn’t yours to choose.");
    this.participants.update(sessionId, participantId, { models, model });
    this.sendPresence(sessionId);
  }

  /** Answers the place that they had; null when they had none. */
  remove(sessionId: string, participantId: string): ParticipantRow | null {
    const guest = this.participants.get(sessionId, participantId);
    if (!guest || guest.leftAt !== null) return null;
    this.participants.remove(sessionId, participantId);
    if (this.settings(sessionId).navigator === participantId) {
      this.rooms.changeSettings(sessionId, { navigator: null });
    }
    if (guest.userId !== null) this.#deps.changed(sessionId, [guest.userId]);
    this.sendPresence(sessionId);
    return guest;
  }

  // ---- What the others see of them ----

  /** Tells the people in the session, if it is shared, who they are and who of them has it open. */
  sendPresence(sessionId: string): void {
    const rootId = this.rootOf(sessionId);
    if (!this.rooms.get(rootId)) return;
    this.#deps.emit(rootId, { type: "presence", participants: this.list(rootId) });
  }

  /** To be called with every few keystrokes. */
  typing(sessionId: string, participantId: string): void {
    const key = `${sessionId}\n${participantId}`;
    const now = this.#now();
    if (now - (this.#typing.get(key) ?? Number.NEGATIVE_INFINITY) < TYPING_EVERY_MS) return;
    this.#typing.set(key, now);
    this.#deps.emit(sessionId, { type: "typing", participantId });
  }

  // ---- What guests use of the host's models ----

  sharedUse(sessionId: string, participantId: string): SharedUse {
    const rootId = this.rootOf(sessionId);
    return sharedUseToday(this.#deps.database, rootId, participantId, this.#now());
  }

  sharedCapReached(sessionId: string, participantId: string): string | null {
    return sharedCapProblem(this.settings(this.rootOf(sessionId)), () =>
      this.sharedUse(sessionId, participantId),
    );
  }

  #host({ userId, model }: SessionFacts): CoopParticipant | null {
    if (userId === null) return null;
    return {
      ...({ id: accountParticipant(userId), kind: "account", userId, peerKey: null } as const),
      ...({ role: "host", models: "host", model, trusted: true } as const),
      name: this.#deps.account(userId)?.name ?? "Host",
    };
  }
}

function placeOf(row: ParticipantRow): CoopParticipant {
  const { id, kind, userId, peerKey, role, models, model, trusted, name } = row;
  return { id, kind, userId, peerKey, role, models, model, trusted, name };
}
