import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import { ProviderShare } from "@velmora/protocol/models";
import { messageOf } from "../../message-of.ts";
import { newInviteSecret, pskFromSecret } from "../../relay/invite-secret.ts";
import type { KeyPair } from "../../relay/noise/x25519.ts";
import type { Peer } from "../../relay/peer.ts";
import type { deleteRoom } from "../../relay/relay-rooms.ts";
import { isRoomGone } from "./is-room-gone.ts";
import { type NewShare, type NewShareDeps, newShare } from "./new-share.ts";
import { OpenShare, type OpenShareDeps, say } from "./open-share.ts";
import { makeShareCode } from "./share-code.ts";
import { offerOf } from "./share-offer.ts";
import { endOf, type ShareRecord } from "./share-record.ts";
import type { openShareRoom } from "./share-relay.ts";

/** How long shares that ended are listed. */
const LISTED_MS = 30 * 24 * 60 * 60_000;
/** Before a relay that couldn't be reached at the start is tried again, or a locked keyring. */
const RETRY_MS = 60_000;
const ROOM_GONE =
  "The relay let go of it, as it does when this Velmora was away for more than a day. Share it again with a new code.";

export interface ShareHostDeps extends Omit<OpenShareDeps, "used" | "answered">, NewShareDeps {
  /** Fails while the list can't be read, as with a keyring that is still locked. */
  readonly load: () => Promise<ShareRecord[]>;
  readonly save: (shares: readonly ShareRecord[]) => Promise<void>;
  readonly clock: OpenShareDeps["clock"];
  readonly deleteRoom: typeof deleteRoom;
  readonly openRoom: typeof openShareRoom;
  /** The key by which recipients know this backend again. */
  readonly staticKey: () => Promise<KeyPair>;
}

/** Lends hosted providers of this backend to others, without handing over a key. */
export class ShareHost {
  readonly #deps: ShareHostDeps;
  #loading: Promise<ShareRecord[]> | null = null;
  readonly #saves = new KeyedQueue<"shares">();
  /** By share id. */
  readonly #open = new Map<string, OpenShare>();
  readonly #closed = new AbortController();

  constructor(deps: ShareHostDeps) {
    this.#deps = deps;
  }

  /** Opens the rooms of all shares that go on, as soon as they can be read. */
  async start(): Promise<void> {
    const { clock, log } = this.#deps;
    const { signal } = this.#closed;
    for (let isFirst = true; !signal.aborted; isFirst = false) {
      try {
        for (const share of await this.#shares()) void this.#reopen(share);
        return;
      } catch (error) {
        if (isFirst) log(`Shares could not be read: ${messageOf(error)}`);
      }
      await clock.sleep(RETRY_MS, signal);
    }
  }

  async list(): Promise<ProviderShare[]> {
    const shares = await this.#shares();
    this.#endOverdue(shares);
    const oldest = this.#deps.clock.now() - LISTED_MS;
    return shares
      .filter(({ endedAt }) => endedAt === undefined || endedAt >= oldest)
      .map((share) => this.#shown(share));
  }

  /** Fails with a sentence for the admin who wants to share. */
  async create(wanted: NewShare) {
    const shares = await this.#shares();
    const share = await newShare(this.#deps, wanted);
    const { code } = makeShareCode(share.roomId, share.inviteSecret ?? "");
    shares.push(share);
    void this.#save();
    try {
      await this.#openRoom(share);
    } catch (error) {
      await this.#end(share, "The relay could not be reached.");
      throw error;
    }
    return { share: this.#shown(share), code, codeExpiresAt: share.codeExpiresAt };
  }

  async revoke(id: string, reason = "The person who shared it ended it."): Promise<void> {
    const share = (await this.#shares()).find((one) => one.id === id);
    if (share) await this.#end(share, reason);
  }

  /** Takes a share that has ended off the list. */
  async forget(id: string): Promise<void> {
    const shares = await this.#shares();
    const index = shares.findIndex((share) => share.id === id && share.state === "ended");
    if (index === -1) return;
    shares.splice(index, 1);
    await this.#save();
  }

  async providerRemoved(providerId: string): Promise<void> {
    // Those that can't be read now have nothing to offer later.
    const all = await this.#shares().catch(() => []);
    const shares = all.filter((share) => share.providerId === providerId);
    await Promise.all(shares.map((share) => this.#end(share, "The provider was removed.")));
  }

  /** Leaves the rooms at the relay, for the next start. */
  close(): void {
    this.#closed.abort();
    for (const open of this.#open.values()) open.close();
    this.#open.clear();
  }

  // ---- The rooms ----

  async #reopen(share: ShareRecord): Promise<void> {
    const { clock, log } = this.#deps;
    const { signal } = this.#closed;
    for (let isFirst = true; !signal.aborted; isFirst = false) {
      this.#endOverdue([share]);
      if (share.state === "ended") return;
      try {
        return await this.#openRoom(share);
      } catch (error) {
        if (isFirst) log(`Share ${share.id} could not reach the relay: ${messageOf(error)}`);
        if (isRoomGone(error)) return this.#end(share, ROOM_GONE);
      }
      await clock.sleep(RETRY_MS, signal);
    }
  }

  async #openRoom(share: ShareRecord): Promise<void> {
    const { relayUrl, roomId, hostToken } = share;
    const open = new OpenShare(share, {
      ...this.#deps,
      used: () => void this.#save(),
      answered: () => this.#endOverdue([share]),
    });
    this.#open.set(share.id, open);
    const staticKey = await this.#deps.staticKey();
    const psks = this.#acceptedKeys(share);
    const room = await this.#deps.openRoom({ relayUrl, roomId, hostToken, psks, staticKey });
    // Meanwhile the share may have ended, or the backend.
    if (this.#open.get(share.id) !== open) return room.close();
    open.room = room;
    room.onRelayState((state) => {
      const isOurs = this.#closed.signal.aborted || this.#open.get(share.id) !== open;
      if (state === "closed" && !isOurs) void this.#end(share, ROOM_GONE);
    });
    room.onPeer((guest) => {
      this.#admit(share, open, guest).catch((error) =>
        this.#deps.log(`Share ${share.id}: ${messageOf(error)}`),
      );
    });
    if (share.state === "pending") this.#endUnredeemed(share);
  }

  #acceptedKeys({ state, codeExpiresAt, inviteSecret, memberSecret }: ShareRecord): Uint8Array[] {
    const isRedeemable = state === "pending" && this.#deps.clock.now() < codeExpiresAt;
    const secret = isRedeemable ? inviteSecret : memberSecret;
    return secret ? [pskFromSecret(secret)] : [];
  }

  async #admit(share: ShareRecord, open: OpenShare, guest: Peer): Promise<void> {
    if (share.state === "pending" && endOf(share, this.#deps.clock.now()) === null) {
      return this.#redeemed(share, open, guest);
    }
    if (share.state !== "active" || guest.remoteKey !== share.recipientKey) return guest.close();
    open.serve(guest);
    // A recipient whose time is up is told so.
    this.#endOverdue([share]);
  }

  /** The code let somebody in, who is the recipient from now on. */
  async #redeemed(share: ShareRecord, open: OpenShare, guest: Peer): Promise<void> {
    const memberSecret = newInviteSecret();
    Object.assign(share, {
      state: "active",
      inviteSecret: undefined,
      memberSecret,
      recipientKey: guest.remoteKey,
      recipientName: guest.hello.name,
    } satisfies Partial<ShareRecord>);
    open.room?.setPsks(this.#acceptedKeys(share));
    open.serve(guest);
    // Stored first: after a crash in between, nobody would know the secret that the guest has.
    await this.#save();
    await say(guest, { t: "welcome", memberSecret, ...(await offerOf(this.#deps, share)) });
  }

  // ---- How shares end ----

  #endUnredeemed(share: ShareRecord): void {
    const { clock } = this.#deps;
    const { signal } = this.#closed;
    const wait = share.codeExpiresAt - clock.now() + 1_000;
    void clock.sleep(wait, signal).then(() => {
      if (!signal.aborted) this.#endOverdue([share]);
    });
  }

  #endOverdue(shares: readonly ShareRecord[]): void {
    const now = this.#deps.clock.now();
    for (const share of shares) {
      const reason = endOf(share, now);
      // Nobody has to wait until the recipient was told.
      if (reason !== null) void this.#end(share, reason);
    }
  }

  async #end(share: ShareRecord, endedReason: string): Promise<void> {
    if (share.state === "ended") return;
    Object.assign(share, {
      state: "ended",
      endedReason,
      endedAt: this.#deps.clock.now(),
      inviteSecret: undefined,
      memberSecret: undefined,
    } satisfies Partial<ShareRecord>);
    const saved = this.#save();
    const open = this.#open.get(share.id);
    this.#open.delete(share.id);
    await open?.end(endedReason);
    const { relayUrl, roomId, hostToken } = share;
    // A relay that can't be reached forgets the room by itself.
    this.#deps.deleteRoom(relayUrl, roomId, hostToken).catch(() => {});
    await saved;
  }

  // ---- What is kept ----

  /** What can't be read is unknown, not empty: nothing is saved over it, and the next one tries again. */
  #shares(): Promise<ShareRecord[]> {
    this.#loading ??= this.#deps.load().catch((error) => {
      this.#loading = null;
      throw error;
    });
    return this.#loading;
  }

  async #save(): Promise<void> {
    const now = structuredClone(await this.#shares());
    try {
      await this.#saves.run("shares", () => this.#deps.save(now));
    } catch (error) {
      this.#deps.log(`Shares could not be saved: ${messageOf(error)}`);
    }
  }

  #shown(share: ShareRecord): ProviderShare {
    const providerName = this.#deps.provider(share.providerId)?.name ?? share.providerId;
    const online = this.#open.get(share.id)?.online ?? false;
    // The schema leaves out what only the sharer's backend may know.
    return ProviderShare.parse({ ...share, providerName, online });
  }
}
