import type { RunEvent, SessionSnapshot } from "@velmora/protocol/domain";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { cutText } from "../../cut-text.ts";
import type { CoopGatewayDeps } from "./gateway-deps.ts";
import { type Membership, MembershipRepo } from "./membership-repo.ts";
import { Mirror } from "./mirror.ts";

const MAX_TITLE = 200;

export type MirrorsDeps = Pick<CoopGatewayDeps, "database" | "windows">;

/** The joined sessions of everybody here: those in memory, their rows, and what windows hear of them. */
export class Mirrors implements Iterable<Mirror> {
  readonly #rows: MembershipRepo;
  readonly #windows: CoopGatewayDeps["windows"];
  readonly #byId = new Map<string, Mirror>();

  constructor({ database, windows }: MirrorsDeps) {
    this.#rows = new MembershipRepo(database);
    this.#windows = windows;
    for (const row of this.#rows.withoutCopy()) this.#byId.set(row.id, new Mirror(row));
  }

  [Symbol.iterator](): Iterator<Mirror> {
    return this.#byId.values();
  }

  get(userId: string, id: string): Mirror | null {
    const mirror = this.#byId.get(id);
    return mirror?.membership.userId === userId ? mirror : null;
  }

  mine(userId: string, id: string): Mirror {
    const mirror = this.get(userId, id);
    if (!mirror) throw notHere();
    return mirror;
  }

  /** The session whose host named this one as a sub-agent's or a track's. */
  parentOf(userId: string, childId: string): Mirror | null {
    for (const mirror of this.#byId.values()) {
      const isLive = mirror.membership.userId === userId && !mirror.ended;
      if (isLive && mirror.children.has(childId)) return mirror;
    }
    return null;
  }

  inRoom(userId: string, roomId: string): Mirror | null {
    for (const mirror of this.#byId.values()) {
      const { membership, ended } = mirror;
      if (!ended && membership.userId === userId && membership.roomId === roomId) return mirror;
    }
    return null;
  }

  /** The same session of the same host, to which the person had lost the way. */
  lostTo(userId: string, hostKey: string, hostSessionId: string): Mirror | null {
    for (const mirror of this.#byId.values()) {
      const { membership, needsInvite, ended } = mirror;
      const isSame = membership.hostKey === hostKey && membership.hostSessionId === hostSessionId;
      if (isSame && needsInvite && !ended && membership.userId === userId) return mirror;
    }
    return null;
  }

  list(userId: string): Mirror[] {
    return this.#rows.listedFor(userId).flatMap((membership) => {
      const mirror = this.#byId.get(membership.id);
      if (!mirror) return [];
      // Its group may be gone.
      mirror.membership = membership;
      return [mirror];
    });
  }

  joined(mirror: Mirror, membership: Membership): void {
    mirror.membership = this.#rows.joined(membership);
    this.#byId.set(mirror.id, mirror);
    this.changed(mirror);
  }

  update(mirror: Mirror, change: Partial<Membership>): void {
    mirror.membership = { ...mirror.membership, ...change };
    if (mirror.id !== "") this.#rows.update(mirror.id, change);
  }

  /** The host renamed the session, or turned it into one of another mode. */
  hostChanged(mirror: Mirror, change: Partial<Pick<Membership, "title" | "mode">>): void {
    const { title = mirror.membership.title, mode = mirror.membership.mode } = change;
    const next = { title: cutText(title, MAX_TITLE), mode };
    if (next.title === mirror.membership.title && mode === mirror.membership.mode) return;
    this.update(mirror, next);
    this.changed(mirror);
  }

  snapshotCame(mirror: Mirror, snapshot: SessionSnapshot): void {
    mirror.snapshot = snapshot;
    mirror.seq = snapshot.seq;
    mirror.events.loaded(snapshot.seq);
    mirror.learn(snapshot);
    const { title, mode } = snapshot.session;
    if (mirror.questionOpen(snapshot.pending)) this.changed(mirror);
    this.hostChanged(mirror, { title, mode });
  }

  /** The person's windows show the entry as it is now. */
  changed(mirror: Mirror): void {
    const { id, userId } = mirror.membership;
    if (id !== "") this.#windows.sessionChanged(userId, mirror.summary());
  }

  /** Nothing is left of it here. */
  remove(userId: string, id: string): void {
    if (this.get(userId, id)) this.#byId.delete(id);
    this.#rows.delete(userId, id);
    this.hide(userId, id);
  }

  hide(userId: string, id: string): void {
    this.#windows.sessionRemoved(userId, id);
  }

  /** Tells the windows what the host can't: whether it is there. */
  tell(mirror: Mirror, event: RunEvent): void {
    const { id, userId } = mirror.membership;
    if (id !== "") this.#windows.runEvent(userId, id, mirror.seq, event);
  }

  /** Windows that follow the session, or a sub-agent of it, have to read it again. */
  resync(mirror: Mirror): void {
    if (mirror.watched) this.tell(mirror, { type: "resync" });
    for (const id of mirror.watchedChildren.keys()) {
      this.#windows.runEvent(mirror.membership.userId, id, 0, { type: "resync" });
    }
  }

  clear(): void {
    this.#byId.clear();
  }
}

export const notHere = () => appError("not_found", "That session isn’t here.");
