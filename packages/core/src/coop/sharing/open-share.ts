import type { Clock } from "../../clock.ts";
import { messageOf } from "../../message-of.ts";
import type { Peer } from "../../relay/peer.ts";
import { LentRequests, type LentRequestsDeps } from "./lent-requests.ts";
import { type ToRecipient, ToSharer } from "./share-messages.ts";
import { offerOf, shareTerms } from "./share-offer.ts";
import type { ShareRecord } from "./share-record.ts";
import type { ShareRoom } from "./share-relay.ts";

/** How long the recipient's connection stays open to tell them why it ends. */
const FAREWELL_MS = 2_000;

export interface OpenShareDeps extends LentRequestsDeps {
  readonly clock: Pick<Clock, "now" | "sleep">;
  /** A request ended, or was refused because the share's time is up. */
  readonly answered: () => void;
}

/** A share whose room is open, and its recipient's connection. */
export class OpenShare {
  /** Null while it opens. */
  room: ShareRoom | null = null;
  readonly #share: ShareRecord;
  readonly #deps: OpenShareDeps;
  readonly #requests: LentRequests;
  #recipient: Peer | null = null;

  constructor(share: ShareRecord, deps: OpenShareDeps) {
    this.#share = share;
    this.#deps = deps;
    this.#requests = new LentRequests(share, deps);
  }

  get online(): boolean {
    return this.#recipient !== null;
  }

  /** Takes the place of an earlier connection of the recipient. */
  serve(recipient: Peer): void {
    const before = this.#recipient;
    this.#recipient = recipient;
    recipient.letIn();
    this.#requests.cancelAll();
    before?.close();
    recipient.onClose(() => {
      if (this.#recipient !== recipient) return;
      this.#recipient = null;
      this.#requests.cancelAll();
    });
    recipient.onMessage((message) => {
      this.#receive(recipient, message).catch((error) =>
        this.#deps.log(`Share ${this.#share.id}: ${messageOf(error)}`),
      );
    });
  }

  /** Leaves the room, to which the recipient may come back later. */
  close(): void {
    this.#requests.cancelAll();
    this.room?.close();
  }

  /** Tells the recipient why, and lets nobody in any more. */
  async end(reason: string): Promise<void> {
    this.#requests.cancelAll();
    this.room?.setPsks([]);
    const recipient = this.#recipient;
    if (recipient) {
      const told = say(recipient, { t: "ended", reason }).catch(() => {});
      await Promise.race([told, this.#deps.clock.sleep(FAREWELL_MS)]);
      recipient.close();
    }
    this.room?.close();
  }

  async #receive(recipient: Peer, message: unknown): Promise<void> {
    const { data: asked } = ToSharer.safeParse(message);
    if (asked?.t === "cancel") this.#requests.cancel(asked.id);
    if (asked?.t === "models") {
      const offer = await offerOf(this.#deps, this.#share);
      await say(recipient, { t: "models", id: asked.id, ...offer });
    }
    if (asked?.t === "chat") {
      const { id } = asked;
      await this.#requests.run(asked, (event) => say(recipient, { t: "event", id, event }));
      const share = shareTerms(this.#deps, this.#share);
      await say(recipient, { t: "status", share }).catch(() => {});
      this.#deps.answered();
    }
  }
}

export const say = (recipient: Peer, message: ToRecipient): Promise<void> =>
  recipient.send(message);
