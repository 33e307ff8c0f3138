/*
 * Lets people take part in sessions that live on other computers, and keeps a mirror of each such
 * session here. An invite leads through `join` and `#enter` to a connection, the host's welcome
 * and a registered mirror; after a restart `resume` does the same from the stored secret and tries
 * again while the host is away. Calls from windows are passed to the mirror or to the sub-agent's
 * session they name. The helpers share one `Mirrors`, and one abort signal ends the attempts of
 * them all at shutdown.
 */
import { isCoopMirror, type ModelsChoice, parseInviteFragment } from "@velmora/protocol/coop";
import type { CoopWelcome } from "@velmora/protocol/coop-contract";
import type { SessionSummary } from "@velmora/protocol/domain";
import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import type { AppContract } from "@velmora/protocol/rpc/contract";
import { appError, type CallResult } from "@velmora/protocol/rpc/jsonrpc";
import { systemClock } from "../../clock.ts";
import { cutText } from "../../cut-text.ts";
import { rec, str } from "../../loose-values.ts";
import { CoopError, type CoopErrorCode } from "../../relay/coop-error.ts";
import type { CoopGatewayDeps } from "./gateway-deps.ts";
import { HostBlobs } from "./host-blobs.ts";
import { joinFailure } from "./join-failure.ts";
import type { Membership, OwnView } from "./membership-repo.ts";
import { Mirror } from "./mirror.ts";
import { callChild, callMirror, type MirrorOperations } from "./mirror-calls.ts";
import { isAnswer, MirrorConnector } from "./mirror-connector.ts";
import { MirrorEnds } from "./mirror-ends.ts";
import { mirrorId, roomSecretId } from "./mirror-id.ts";
import { Mirrors, notHere } from "./mirrors.ts";
import { keepChoice, recallChoice } from "./model-choice.ts";
import { ownViewChange } from "./own-view.ts";

type Joined = CallResult<AppContract, "coop.join">;
type Invited = Pick<Membership, "userId" | "relayUrl" | "roomId" | "hostName" | "title" | "mode">;

/** Before a host that was away at the start is tried again. */
const RETRY_MS = 60_000;
/**
 * After these codes `#rejoin` gives up; other co-op errors are tried again after `RETRY_MS`.
 */
const FINAL: readonly CoopErrorCode[] = [
  "not_found",
  "room_closed",
  "refused",
  "forbidden",
  "removed",
  "host_key_changed",
];

/** A host's session id becomes part of an id here. */
const SESSION_ID = /^[\w-]{1,64}$/;
const MAX_TITLE = 200;
const MAX_NAME = 80;

/**
 * Sessions on other computers that people of this backend joined. Each has a mirror here: an entry
 * in their sidebar whose conversation lives with its host.
 */
export class CoopGateway {
  readonly #deps: CoopGatewayDeps;
  readonly #mirrors: Mirrors;
  readonly #blobs: HostBlobs;
  readonly #connector: MirrorConnector;
  readonly #ends: MirrorEnds;
  readonly #operations: MirrorOperations;
  readonly #joins = new KeyedQueue<string>();
  readonly #stop = new AbortController();

  constructor(deps: CoopGatewayDeps) {
    this.#deps = deps;
    this.#mirrors = new Mirrors(deps);
    this.#blobs = new HostBlobs(deps, this.#mirrors);
    // All helpers get the same `Mirrors`, so a change made through one is seen by the others.
    const shared = { ...deps, mirrors: this.#mirrors, hostBlobs: this.#blobs };
    this.#ends = new MirrorEnds(shared);
    this.#connector = new MirrorConnector({
      ...shared,
      // The connector gets no promise back, so a failure has to be caught and logged here.
      gone: (mirror, how) => {
        const failed = (error: unknown) => deps.log("ending a co-op session failed", error);
        this.#ends.end(mirror, how).catch(failed);
      },
    });
    this.#operations = this.#madeOperations();
  }

  /** @param cancelled ends the attempt, also while the host doesn't answer */
  join(
    userId: string,
    invite: string,
    models: ModelsChoice,
    cancelled: AbortSignal = this.#stop.signal,
  ): Promise<Joined> {
    // This method isn't async: a missing relay or a bad invite throws at once, before there is a
    // promise.
    const { relayUrl, rights } = this.#deps;
    const url = relayUrl();
    if (url === null) throw appError("unsupported", rights ? OFF_ON_SERVER : OFF_ON_COMPUTER);
    const room = parseInviteFragment(invite);
    if (!room) throw appError("invalid_request", "That isn’t a co-op invite link.");

    const { roomId, secret, meta } = room;
    const { hostName = "Someone", title = "Shared session", mode = "chat" } = meta ?? {};
    // A second click must not join a second time.
    return this.#joins.run(`${userId} ${roomId}`, async () => {
      // Looked up inside the queued task, so that what an earlier click on the same invite
      // achieved is found.
      const known = this.#mirrors.inRoom(userId, roomId);
      if (known?.link) return joined(known, known.link.fingerprint);
      const about = { userId, relayUrl: url, roomId, hostName, title, mode };
      // Not among `#mirrors` yet: `#enter` adds it after the host's welcome, so a failed attempt
      // doesn't appear in the sidebar.
      const mirror = new Mirror(this.#provisional(about), models);
      mirror.lending.chose(models, null);
      // Two connections of one computer would push each other out of the room.
      known?.retries.abort();
      try {
        return joined(mirror, await this.#enter(mirror, secret, cancelled));
      } catch (error) {
        // Its retries were stopped for this attempt. As that failed, the earlier mirror goes on
        // trying by itself.
        if (known) this.#resume(known);
        throw error;
      }
    });
  }

  /** Connects again with the hosts of the last run's sessions. */
  resume(): void {
    if (this.#deps.relayUrl() === null) return;
    for (const mirror of this.#mirrors) {
      if (!mirror.ended && !mirror.link) this.#resume(mirror);
    }
  }

  list(userId: string): SessionSummary[] {
    return this.#mirrors.list(userId).map((mirror) => mirror.summary());
  }

  /**
   * Also true for a sub-agent's session inside one of the person's mirrors.
   */
  owns(userId: string, sessionId: string): boolean {
    return (
      this.#mirrors.get(userId, sessionId) !== null ||
      this.#mirrors.parentOf(userId, sessionId) !== null
    );
  }

  /** Answers what a window calls on a mirror, or on a sub-agent's session in one. */
  async call(
    userId: string,
    procedure: string,
    input: unknown,
    isWatchedElsewhere = false,
  ): Promise<unknown> {
    const id = sessionIdOf(input);
    if (isCoopMirror(id)) {
      const mirror = this.#mirrors.mine(userId, id);
      return callMirror({ ...this.#operations, mirror, isWatchedElsewhere }, procedure, input);
    }
    // An id that isn't a mirror's can still be that of a sub-agent's session, which is reached
    // through the mirror it belongs to.
    const mirror = this.#mirrors.parentOf(userId, id);
    if (!mirror) throw notHere();
    return callChild({ mirror, childId: id, isWatchedElsewhere }, procedure, input);
  }

  connectedFor(userId: string): boolean {
    return [...this.#mirrors].some(
      (mirror) => mirror.membership.userId === userId && mirror.reachable !== null,
    );
  }

  fetchBlob(userId: string | null, sha256: string): Promise<boolean> {
    return this.#blobs.fetch(userId, sha256);
  }

  /** For an account that is being deleted. */
  async forgetAllOf(userId: string): Promise<void> {
    // Copied into an array first, since forgetting a mirror may change the collection while it is
    // being walked.
    const theirs = [...this.#mirrors].filter(({ membership }) => membership.userId === userId);
    await Promise.all(theirs.map((mirror) => this.#ends.forget(mirror)));
  }

  /** Closes the connections. The sessions are joined again at the next start. */
  shutdown(): void {
    // Aborting comes first, so that attempts under way and waiting retries end instead of opening
    // new connections. The links are collected before the mirrors are cleared, as they are found
    // through them.
    this.#stop.abort();
    const links = [...this.#mirrors].map(({ link }) => link);
    this.#mirrors.clear();
    for (const link of links) link?.close();
  }

  /**
   * What can be known before the host has answered. Its key and session id are still null, and the
   * id here is made in `#enter`, because it depends on the host's session id.
   */
  #provisional(about: Invited): Membership {
    const { rights, now = Date.now } = this.#deps;
    return {
      ...about,
      id: "",
      pskSecret: roomSecretId(about.roomId, rights && about.userId),
      hostKey: null,
      hostSessionId: null,
      copySessionId: null,
      joinedAt: now(),
      endedAt: null,
      localTitle: null,
      pinnedAt: null,
      groupId: null,
      archivedAt: null,
      finishedUnseenAt: null,
    };
  }

  /** Joins with an invite; answers the words that guest and host compare. */
  async #enter(mirror: Mirror, secret: string, cancelled: AbortSignal): Promise<readonly string[]> {
    const { secrets } = this.#deps;
    const { userId, roomId, pskSecret } = mirror.membership;
    try {
      // A caller's own signal takes the place of the default in `join`, so the gateway's signal is
      // added again here. Without it, a shutdown wouldn't end such an attempt.
      const signal = AbortSignal.any([this.#stop.signal, cancelled]);
      const link = await this.#connector.reach(mirror, secret, signal);
      // Only now: one that doesn't open the room must not replace one that does.
      await secrets.set(pskSecret, secret);
      // Without a choice in this join, the one kept from before is used; otherwise the new one is
      // stored for later runs.
      if (mirror.lending.choice === null) await recallChoice(mirror, secrets);
      else await keepChoice(mirror, secrets);
      const welcome = await this.#connector.greet(mirror, link, signal);
      // While the greeting was awaited, the mirror may have ended or got another link. It must not
      // be registered then.
      if (mirror.ended || mirror.link !== link) throw new CoopError("room_closed", "Gone again.");
      const session = hostsSession(welcome);
      // `rights` is null on a person's own computer, so the account goes into the id only on a
      // server.
      const id = mirrorId(roomId, session.hostSessionId, this.#deps.rights && userId);
      const { hostKey } = link;
      // The same session of this host may already have a mirror from another room. Its local
      // title, pin, group and archive state move to the new mirror, and the old one is forgotten
      // if its id differs. With an equal id it must stay, or the session just joined would be
      // removed.
      const before = this.#mirrors.lostTo(userId, hostKey, session.hostSessionId);
      const view = before && viewOf(before.membership);
      // The order of the spreads matters: the earlier view replaces the empty one of
      // `#provisional`, then the host's names replace those of the invite, and the final id and
      // key come last.
      this.#mirrors.joined(mirror, { ...mirror.membership, ...view, ...session, id, hostKey });
      // The session has another room now.
      if (before && before.id !== id) await this.#ends.forget(before);
      return welcome.fingerprint;
    } catch (error) {
      // Marked as ended before the link closes, so that whatever the closing sets off finds it
      // ended already.
      mirror.ended = true;
      mirror.link?.close();
      throw joinFailure(error);
    }
  }

  #resume(mirror: Mirror): void {
    const failed = (error: unknown) => this.#deps.log(`couldn't join ${mirror.id} again`, error);
    // An aborted controller can't be used again, so each start of the retries needs a new one.
    // `join` aborts it when it takes over the room.
    mirror.retries = new AbortController();
    const signal = AbortSignal.any([this.#stop.signal, mirror.retries.signal]);
    this.#rejoin(mirror, signal, failed).catch(failed);
  }

  async #rejoin(
    mirror: Mirror,
    signal: AbortSignal,
    failed: (error: unknown) => void,
  ): Promise<void> {
    const { secrets, clock = systemClock } = this.#deps;
    // Goes round until the connection stands, the mirror ends or the signal aborts. Only the first
    // failure is logged; a host that is away for an hour would otherwise fill the log with about
    // 60 lines.
    for (let isFirst = true; !mirror.ended && !signal.aborted; isFirst = false) {
      try {
        // Fails while the keyring is locked, which says nothing of what is in it.
        const secret = await secrets.get(mirror.membership.pskSecret);
        // The store answered and has no secret, so no later attempt could open the room. The
        // mirror ends without a copy.
        if (!secret) return await this.#ends.end(mirror, { copy: false, reason: "ended" });
        await recallChoice(mirror, secrets);
        const link = await this.#connector.reach(mirror, secret, signal);
        // `join` may have aborted the retries while the host was being reached. This link must go,
        // or it would compete with the new one for the same room.
        if (mirror.ended || signal.aborted) return link.close();
        await this.#connector.greet(mirror, link);
        this.#mirrors.changed(mirror);
        this.#mirrors.resync(mirror);
        return;
      } catch (error) {
        // The host may have been reached but the greeting failed. The link is closed so that the
        // next round doesn't start beside a leftover one.
        mirror.link?.close();
        // Checked before logging, because a failure caused by stopping is no news.
        if (signal.aborted) return;
        if (isFirst) failed(error);
        if (isFinal(error)) return this.#connector.lost(mirror);
      }
      await clock.sleep(RETRY_MS, signal);
    }
  }

  #madeOperations(): MirrorOperations {
    const { ownsGroup, secrets, log, now = Date.now } = this.#deps;
    return {
      updateView: async (mirror, change) => {
        const view = await ownViewChange(mirror, change, { ownsGroup, now });
        // A change that leaves nothing to store is neither written nor announced to the windows.
        if (Object.keys(view).length === 0) return;
        this.#mirrors.update(mirror, view);
        this.#mirrors.changed(mirror);
      },
      leave: (mirror) => this.#ends.leave(mirror),
      forget: (mirror) => this.#ends.forget(mirror),
      // A failure is only logged: the choice holds for this run, even if it isn't there after the
      // next start.
      choseModels: (mirror) =>
        keepChoice(mirror, secrets).catch((error) =>
          log("keeping the choice of a model for a co-op session failed", error),
        ),
      snapshotCame: (mirror, snapshot) => this.#mirrors.snapshotCame(mirror, snapshot),
    };
  }
}

/** Whether no later attempt can succeed: the room is closed to the person, or the host refused them. */
function isFinal(error: unknown): boolean {
  // For example, "room_closed" ends the retries, while a code outside `FINAL` leads to another
  // attempt.
  if (error instanceof CoopError) return FINAL.includes(error.code);
  // A keyring that is locked, here or at the host's, may be open a minute later.
  return isAnswer(error) && !isAnswer(error, "secret_store");
}

const OFF_ON_SERVER = "An admin turned off co-op with other computers on this server.";
const OFF_ON_COMPUTER = "Co-op between computers is switched off on this computer.";

/**
 * `waiting` stays true until the host has let the person in. The fingerprint is copied, as the
 * result's type wants an array that may be changed.
 */
function joined({ id, admitted }: Mirror, fingerprint: readonly string[]): Joined {
  return { sessionId: id, waiting: !admitted, fingerprint: [...fingerprint] };
}

/** How the person keeps a session in their sidebar. */
const viewOf = (membership: Membership): OwnView => {
  const { localTitle, pinnedAt, groupId, archivedAt, finishedUnseenAt } = membership;
  return { localTitle, pinnedAt, groupId, archivedAt, finishedUnseenAt };
};

/**
 * All of this is chosen by the host. An id with other characters or more than 64 of them is
 * refused, because it becomes part of an id here, while an overlong name or title is merely cut.
 */
function hostsSession({ sessionId, hostName, title, mode }: CoopWelcome) {
  if (!SESSION_ID.test(sessionId)) {
    throw appError("unsupported", "The host’s Velmora names its session in a way unknown here.");
  }
  return {
    hostSessionId: sessionId,
    hostName: cutText(hostName, MAX_NAME),
    title: cutText(title, MAX_TITLE),
    mode,
  };
}

/**
 * Procedures name their session in either field; `sessionId` wins when both are there.
 */
function sessionIdOf(input: unknown): string {
  const { sessionId, id } = rec(input);
  return str(sessionId) ?? str(id) ?? "";
}
