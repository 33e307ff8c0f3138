/*
 * Sends chat requests to the backend that lends a provider, and turns what comes back into a
 * stream of events. At most one channel is kept: the first request opens it, and once it closes
 * the next request joins anew. Requests and questions wait in maps under random ids, by which
 * `#receive` hands each incoming message to its owner. A failed send or a lost connection becomes
 * a `finish` event in the request's queue, and taking the id out of the map lets only the first
 * end count. Once the record has `ended` set, `connect` refuses, and that reason stays.
 */
import { randomUUID } from "node:crypto";
import type { MessageError } from "@velmora/protocol/messages";
import { FIRST_FAULT } from "@velmora/protocol/rpc/first-fault";
import type { Clock } from "../../clock.ts";
import { EventQueue } from "../../event-queue.ts";
import { messageOf } from "../../message-of.ts";
import type {
  AdapterDeps,
  BorrowedProvider,
  ChatRequest,
  OfferedModel,
  StreamEvent,
} from "../../providers/model-adapter.ts";
import { PROVIDERS_FIX } from "../../providers/provider-errors.ts";
import type { GuestEndReason } from "../../relay/channel-end.ts";
import { CoopError } from "../../relay/coop-error.ts";
import { pskFromSecret } from "../../relay/invite-secret.ts";
import { parseStaticKey } from "../../relay/noise/static-key.ts";
import { readStreamEvent } from "../peer-lane/stream-event.ts";
import { toPeerRequest } from "../peer-lane/to-peer-request.ts";
import { isRoomGone } from "./is-room-gone.ts";
import type { ReceivedShare } from "./received-share.ts";
import { blobsOf, type Offer, ToRecipient, type ToSharer } from "./share-messages.ts";
import type { joinShare, ShareChannel } from "./share-relay.ts";

const JOIN_MS = 20_000;
const MODELS_MS = 15_000;
/** After a close, in which the reason for it may still come. */
const CLOSE_GRACE_MS = 150;
/** For a sharer who left the relay: they may have ended the share just before. */
const AWAY_GRACE_MS = 1_000;

export interface SharedLinkDeps {
  readonly join: typeof joinShare;
  /** How this backend calls itself. */
  readonly name: string;
  readonly version: string;
  /** Keeps the record, and never fails. */
  readonly save: (record: ReceivedShare) => void;
  readonly clock: Pick<Clock, "sleep">;
}

/** Reaches the backend that lends a provider, which runs every request on its own. */
export class SharedLink implements BorrowedProvider {
  #record: ReceivedShare;
  readonly #deps: SharedLinkDeps;
  /** Made when it is needed, and again after it closed. */
  #channel: Promise<ShareChannel> | null = null;
  /** The requests that go on, by the ids that the sharer knows them by. */
  readonly #streams = new Map<string, EventQueue<StreamEvent>>();
  /**
   * The open questions for the offered models, by id. An answer that comes too late finds no entry
   * and is ignored.
   */
  readonly #questions = new Map<string, (offer: Offer) => void>();

  constructor(record: ReceivedShare, deps: SharedLinkDeps) {
    this.#record = record;
    this.#deps = deps;
  }

  get terms(): ReceivedShare {
    return this.#record;
  }

  /**
   * The promise is stored before anything is awaited, so requests that start together share one
   * join.
   */
  connect(): Promise<ShareChannel> {
    const { ended } = this.#record;
    if (ended !== undefined) return Promise.reject(new Error(hasEnded(ended)));
    if (this.#channel) return this.#channel;
    const channel = this.#join();
    this.#channel = channel;
    // By the time an old channel reports its close, `close` and another `connect` may have put a
    // new one in its place, which has to stay.
    const forget = () => {
      if (this.#channel === channel) this.#channel = null;
    };
    // Passing `forget` for the failure too means that a failed join isn't kept and the next
    // request tries again. The caller still gets the error from `channel` itself.
    channel.then((joined) => joined.onClose(forget), forget);
    return channel;
  }

  /**
   * A sharer who can't be reached or doesn't answer in time is no error here: the list kept last
   * is given. `ended` is read after the question, since the attempt to join may be what finds the
   * share ended.
   */
  async models(timeoutMs = MODELS_MS): Promise<readonly OfferedModel[]> {
    const channel = await this.connect().catch(() => null);
    const offer = channel && (await this.#ask(channel, timeoutMs));
    if (offer) this.#keep(offer);
    return this.#record.ended === undefined ? this.#record.models : [];
  }

  /** @param readBlob as the adapter reads files, which may have made images smaller */
  async *stream(
    request: ChatRequest,
    readBlob: AdapterDeps["readBlob"],
  ): AsyncGenerator<StreamEvent, void, undefined> {
    const { signal } = request;
    const id = randomUUID();
    const events = new EventQueue<StreamEvent>();
    // Registered before sending, so the first event can't arrive ahead of its queue, and so
    // `#send` can see whether the request is still wanted.
    this.#streams.set(id, events);
    // Only the first end of a request has an effect. After a reply that finished normally the id
    // is gone, so the call in `finally` sends no cancel.
    const cancel = () => {
      if (this.#finish(id, { type: "finish", reason: "aborted" })) this.#tell({ t: "cancel", id });
    };
    signal.addEventListener("abort", cancel, { once: true });
    // A signal that was aborted earlier never calls the listener. The end is then queued before
    // the loop starts, and `#send` finds the id gone.
    if (signal.aborted) cancel();
    // Not awaited, so that events can be read as they come; a failure reaches the reader as the
    // last event of the queue.
    this.#send(id, request, readBlob).catch((error) => this.#finish(id, this.#failed(error)));
    try {
      for await (const event of events) {
        yield event;
        if (event.type === "finish") return;
      }
    } finally {
      signal.removeEventListener("abort", cancel);
      // For one who stopped reading early.
      cancel();
    }
  }

  /** Nothing is asked of this share any more. */
  end(reason: string): void {
    if (this.#record.ended === undefined) this.#keep({ ended: reason });
  }

  close(): void {
    // A join that is still under way is closed as soon as it succeeds. Requests that go on are
    // ended by the channel's close handler, after its grace period.
    this.#channel?.then((channel) => channel.close()).catch(() => {});
    this.#channel = null;
  }

  async #join(): Promise<ShareChannel> {
    const { join, name, version } = this.#deps;
    const { relayUrl, roomId, memberSecret, hostKey } = this.#record;
    const staticKey = parseStaticKey(this.#record.staticKey);
    const psk = pskFromSecret(memberSecret);
    const room = { relayUrl, roomId, psk, staticKey, hostKey, name, version, timeoutMs: JOIN_MS };
    const channel = await join(room).catch((error: unknown) => {
      // Only a room that is gone ends the share for good. Any other failure may pass, so the
      // record stays as it is and a later request can try again.
      if (!isRoomGone(error)) throw new Error(`${NOT_REACHABLE}: ${messageOf(error)}`);
      this.end(
        "The share was ended, or the sharer’s Velmora was away for more than a day. Ask for a new share code.",
      );
      throw new Error(this.#record.ended);
    });
    channel.onMessage((message) => this.#receive(message));
    channel.onClose((reason) => void this.#lost(CLOSE_GRACE_MS, reason));
    channel.onHost((present) => {
      if (!present) void this.#lost(AWAY_GRACE_MS);
    });
    // What came meanwhile is missing in these replies, and nobody sends it again.
    channel.onReconnected(() => this.#drop([...this.#streams.keys()]));
    return channel;
  }

  #receive(message: unknown): void {
    // A message that doesn't fit the schema leaves `told` undefined, matches no case and is passed
    // over.
    const { data: told } = ToRecipient.safeParse(message, FIRST_FAULT);
    switch (told?.t) {
      case "event": {
        const event = readStreamEvent(told.event);
        // The end goes through `#finish`, which also drops the id, so events that come after it
        // find no queue.
        if (event?.type === "finish") this.#finish(told.id, event);
        else if (event) this.#streams.get(told.id)?.push(event);
        break;
      }
      case "models":
        this.#questions.get(told.id)?.({ share: told.share, models: told.models });
        break;
      case "status":
        this.#keep({ share: told.share });
        break;
      case "ended":
        this.end(told.reason);
    }
  }

  async #lost(graceMs: number, reason?: GuestEndReason): Promise<void> {
    // Taken before the wait, so that requests which start during it, perhaps on a new channel,
    // aren't cut off with the old ones. The wait itself lets a late `ended` message set the reason
    // that `#drop` then reports.
    const cutOff = [...this.#streams.keys()];
    await this.#deps.clock.sleep(graceMs);
    if (reason === "removed" || reason === "room-closed") {
      this.end("The share was ended by the person who shared it.");
    }
    this.#drop(cutOff);
  }

  #drop(streams: readonly string[]): void {
    const { ended } = this.#record;
    const message = "The connection to the sharer’s Velmora dropped.";
    const failed = this.#failed(new Error(ended === undefined ? message : hasEnded(ended)));
    for (const id of streams) this.#finish(id, failed);
  }

  /** False for a request that is over. */
  #finish(id: string, event: StreamEvent): boolean {
    this.#streams.get(id)?.push(event);
    return this.#streams.delete(id);
  }

  /**
   * A dropped connection gives `provider_offline` and may be retried. An ended share gives
   * `provider_auth` with a hint where to fix it, and no retry.
   */
  #failed(failure: unknown): StreamEvent {
    const isOver = this.#record.ended !== undefined;
    // The same request would be too large the next time as well, so it isn't marked for a retry
    // although the share goes on.
    const isTooLarge = failure instanceof CoopError && failure.code === "too_large";
    const error: MessageError = {
      code: isOver ? "provider_auth" : "provider_offline",
      message: messageOf(failure),
      ...(isOver && { fix: PROVIDERS_FIX }),
      retryable: !isOver && !isTooLarge,
    };
    return { type: "finish", reason: "error", error };
  }

  async #send(id: string, request: ChatRequest, readBlob: AdapterDeps["readBlob"]): Promise<void> {
    const channel = await this.connect();
    const blobs: Record<string, string> = {};
    // Files are read only once the channel is there, and travel as base64 in the same message as
    // the request.
    for (const sha256 of blobsOf(request.messages)) {
      blobs[sha256] = Buffer.from(await readBlob(sha256)).toString("base64");
    }
    // Cancelled meanwhile: the sharer would take it for a new request.
    if (!this.#streams.has(id)) return;
    const asked = toPeerRequest(request, request.model, "shared");
    await channel.send({ t: "chat", id, request: asked, blobs } satisfies ToSharer);
  }

  /**
   * Uses the channel that is there or being opened, but never joins just to deliver the message,
   * and lets a failure pass.
   */
  #tell(message: ToSharer): void {
    this.#channel?.then((channel) => channel.send(message)).catch(() => {});
  }

  /**
   * The answer, the timeout and a failed send all settle the same promise, and the first of them
   * counts. Null stands for the last two.
   */
  async #ask(channel: ShareChannel, timeoutMs: number): Promise<Offer | null> {
    const id = randomUUID();
    const { promise, resolve } = Promise.withResolvers<Offer | null>();
    const answered = new AbortController();
    this.#questions.set(id, resolve);
    void this.#deps.clock.sleep(timeoutMs, answered.signal).then(() => resolve(null));
    channel.send({ t: "models", id } satisfies ToSharer).catch(() => resolve(null));
    try {
      return await promise;
    } finally {
      this.#questions.delete(id);
      answered.abort();
    }
  }

  #keep(change: Partial<ReceivedShare>): void {
    // A shallow merge into a new object: a `share` or `models` in the change replaces the old
    // value whole, and a record handed out earlier through `terms` stays as it was.
    this.#record = { ...this.#record, ...change };
    this.#deps.save(this.#record);
  }
}

const NOT_REACHABLE = "The sharer’s Velmora is not reachable right now (it may be closed)";
const hasEnded = (reason: string) => `This share has ended: ${reason}`;
