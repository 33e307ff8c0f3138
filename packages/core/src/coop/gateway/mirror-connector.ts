/*
 * Opens the way from a joined session to its host, introduces the person there, and passes on what
 * the host then tells. `reach` has to come first, and its link is handed to `greet`; after a gap
 * the listener greets again by itself. Everything learned goes into the shared mirror, whose flags
 * say whether the host is there and has let the person in. Windows and sidebar are told after the
 * mirror has changed, so what they read is up to date.
 */
import { parsePeerModelRef } from "@velmora/protocol/coop";
import type { CoopContract, CoopWelcome } from "@velmora/protocol/coop-contract";
import { type EventPayload, RpcError, RpcErrorCode } from "@velmora/protocol/rpc/jsonrpc";
import { cutText } from "../../cut-text.ts";
import { rec } from "../../loose-values.ts";
import { peerHandlers } from "../peer-lane/peer-handlers.ts";
import type { CoopGatewayDeps } from "./gateway-deps.ts";
import type { HostBlobs } from "./host-blobs.ts";
import { HostLink, type HostListener } from "./host-link.ts";
import type { Mirror } from "./mirror.ts";
import type { Mirrors } from "./mirrors.ts";

/** What a host accepts of a guest's name. */
const MAX_NAME = 80;
/**
 * A call with its own signal isn't held to the link's general limit of 120 seconds, so this one
 * waits 30 at most.
 */
const STATE_TIMEOUT_MS = 30_000;

type Gone = EventPayload<typeof CoopContract, "gone">;

export interface MirrorConnectorDeps extends CoopGatewayDeps {
  readonly mirrors: Mirrors;
  readonly hostBlobs: HostBlobs;
  /** The host ended the person's part in the session. */
  readonly gone: (mirror: Mirror, how: Gone) => void;
}

/** Connects joined sessions with their hosts, and takes up what those tell. */
export class MirrorConnector {
  readonly #deps: MirrorConnectorDeps;

  constructor(deps: MirrorConnectorDeps) {
    this.#deps = deps;
  }

  /** Ends once the host's computer took the secret; nobody was greeted yet. */
  async reach(mirror: Mirror, secret: string, signal: AbortSignal): Promise<HostLink> {
    const { transport, profile, version, log } = this.#deps;
    const { relayUrl, roomId, userId, hostKey } = mirror.membership;
    const name = cutText((await profile(userId)).name, MAX_NAME);
    // On a first join no host key is known, and the field is left out altogether. Later the known
    // key goes along, so that another computer isn't taken for the host.
    const place = { relayUrl, roomId, secret, signal, ...(hostKey !== null && { hostKey }) };
    const channel = await transport.join({ ...place, name, version, userId });
    const link = new HostLink({
      channel,
      log,
      listener: this.#listener(mirror),
      peerHandlers: peerHandlers({
        ...this.#deps,
        // A function, so that each use sees the mirror as it is then: the id is still empty at
        // this point, and `isOpen` turns false once the session has ended.
        borrower: () => {
          const { id, membership, lending, admitted, ended } = mirror;
          const { mode } = membership;
          return { userId, sessionId: id, mode, lending, isOpen: admitted && !ended };
        },
        // With rights in force, the file must really have been brought for this person. Without
        // them the answer is true even if no host had it.
        bringBlob: async (user, sha256) =>
          (await this.#deps.hostBlobs.fetch(user, sha256)) || this.#deps.rights === null,
      }),
    });
    // Must be set before the greeting, which keeps the secret and asks for the state through
    // `mirror.link`.
    mirror.link = link;
    return link;
  }

  /** To be done on every new connection. */
  async greet(mirror: Mirror, link: HostLink, signal?: AbortSignal): Promise<CoopWelcome> {
    const { profile, version } = this.#deps;
    // Read anew for each greeting, so a changed name or picture reaches the host after a
    // reconnect.
    const { name, avatar } = await profile(mirror.membership.userId);
    const { models, model } = mirror.lending;
    const hello = { name: cutText(name, MAX_NAME), avatar, models, model, version };
    const welcome = await link.greet(hello, signal);
    mirror.welcome = welcome;
    mirror.admitted = welcome.admitted;
    if (welcome.memberSecret) await this.#keep(mirror, welcome.memberSecret);
    this.#present(mirror);
    // Somebody still waiting has no choice to take up yet; `#admitted` does it once they are let
    // in.
    if (welcome.admitted) await this.#takeChoice(mirror);
    return welcome;
  }

  /** Nobody gets to the host by the way that the person knows. */
  lost(mirror: Mirror): void {
    // Set before `#away`, which announces the change, so the sidebar already sees that an invite
    // is needed.
    mirror.needsInvite = true;
    this.#away(mirror);
  }

  #listener(mirror: Mirror): HostListener {
    const { mirrors, windows, gone } = this.#deps;
    return {
      runEvent: ({ seq, event }) => {
        mirror.learn(event);
        if (event.type === "pending" && mirror.questionOpen(event.pending)) mirrors.changed(mirror);
        if (event.type === "title") mirrors.hostChanged(mirror, { title: event.title });
        // The number never goes back: 7 arriving after 9 leaves it at 9.
        mirror.seq = Math.max(mirror.seq, seq);
        // Before the welcome there is no id under which a window could know the session.
        if (mirror.id === "") return;
        windows.runEvent(mirror.membership.userId, mirror.id, seq, mirror.eventHere(event));
        // An event out of order is still shown, and the resync after it makes up for what was
        // missed.
        if (!mirror.events.follows(seq)) mirrors.tell(mirror, { type: "resync" });
      },
      childEvent: ({ sessionId, seq, event }) => {
        const events = mirror.watchedChildren.get(sessionId);
        if (!events) return;
        mirror.learn(event);
        const { userId } = mirror.membership;
        windows.runEvent(userId, sessionId, seq, event);
        if (!events.follows(seq)) windows.runEvent(userId, sessionId, seq, { type: "resync" });
      },
      admitted: ({ memberSecret }) => void this.#admitted(mirror, memberSecret),
      gone: (how) => gone(mirror, how),
      changed: ({ title, mode }) => mirrors.hostChanged(mirror, { title, mode }),
      away: () => this.#away(mirror),
      back: () => void this.#back(mirror),
      closed: (byUs) => {
        // Cleared first, so nothing told below can still find the closed link.
        mirror.link = null;
        if (byUs) this.#away(mirror);
        else this.lost(mirror);
      },
    };
  }

  async #admitted(mirror: Mirror, memberSecret: string | undefined): Promise<void> {
    const { mirrors } = this.#deps;
    // Has to be read before the flag is set. A repeated admission may bring a new secret, but
    // causes no second resync.
    const isNews = !mirror.admitted;
    mirror.admitted = true;
    if (memberSecret) await this.#keep(mirror, memberSecret);
    if (!isNews) return;
    await this.#takeChoice(mirror);
    mirrors.changed(mirror);
    mirrors.resync(mirror);
  }

  #away(mirror: Mirror): void {
    const { mirrors } = this.#deps;
    mirror.connected = false;
    // Whatever the host sent during the gap is missing, for the session and for each child being
    // read.
    for (const events of [mirror.events, ...mirror.watchedChildren.values()]) events.interrupted();
    // An ended session is marked as disconnected but no longer reported as away.
    if (mirror.ended) return;
    mirrors.tell(mirror, { type: "host_away", away: true });
    mirrors.changed(mirror);
  }

  async #back(mirror: Mirror): Promise<void> {
    const { mirrors, log } = this.#deps;
    const { link } = mirror;
    if (!link || mirror.ended) return;
    try {
      await this.greet(mirror, link);
    } catch (error) {
      // When only the host's own link broke, it kept this connection, and wants no second greeting.
      if (!isAnswer(error, "invalid_request")) log("greeting the host again failed", error);
      // Any answer, even a refusal, proves that the host is there, so the session is taken up
      // again. After a timeout or a broken link it stays away.
      if (!isAnswer(error)) return;
      this.#present(mirror);
      await this.#takeChoice(mirror);
    }
    mirrors.changed(mirror);
    mirrors.resync(mirror);
  }

  #present(mirror: Mirror): void {
    mirror.connected = true;
    this.#deps.mirrors.tell(mirror, { type: "host_away", away: false });
  }

  /** The person comes back with it when the invite no longer works. */
  async #keep(mirror: Mirror, secret: string): Promise<void> {
    const { secrets, log } = this.#deps;
    // The running link gets the secret even if storing it fails, so its next handshake can already
    // use it.
    mirror.link?.useSecret(secret);
    try {
      await secrets.set(mirror.membership.pskSecret, secret);
    } catch (error) {
      log("keeping the co-op member secret failed", error);
    }
  }

  /**
   * The host's record says whose models answer the person, who may have chosen before this backend
   * started.
   */
  async #takeChoice(mirror: Mirror): Promise<void> {
    const signal = AbortSignal.timeout(STATE_TIMEOUT_MS);
    const state = await mirror.link?.client.call("coop.state", {}, { signal }).catch(() => null);
    if (!state) return;
    // Only a host that has let the person in gives its state. After a refused second greeting
    // there is no welcome to tell this.
    mirror.admitted = true;
    mirror.state = state;
    const me = state.participants.find(({ id }) => id === state.me);
    if (!me) return;
    // The host's name for a guest's model has a peer part in front, and only the rest means
    // something here. No model, or a name of another form, gives null.
    const named = parsePeerModelRef(me.model ?? "")?.ref ?? null;
    mirror.lending.recorded(me.models, named);
  }
}

/** Whether the host itself refused something, with this code if one is given. */
export function isAnswer(error: unknown, code?: string): boolean {
  // A cancelled call or a broken link also ends in an error, but not in one with this code, so
  // neither passes for the host's word.
  if (!(error instanceof RpcError) || error.code !== RpcErrorCode.Application) return false;
  return code === undefined || rec(error.data).code === code;
}
