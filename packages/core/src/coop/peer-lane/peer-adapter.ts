/*
 * Makes a model on a guest's computer usable as an ordinary model adapter. `stream` starts one
 * long `model.stream` call, while the model's output comes separately as `model.event` notices
 * that carry the same stream id. These pass through a queue to the reader, and the end of the call
 * closes that queue. However the guest's side ends, a reader who reads on gets a `finish` event
 * instead of a thrown call error.
 */
import { PEER_MODEL_PREFIX } from "@velmora/protocol/coop";
import { type PeerChatRequest, PeerContract } from "@velmora/protocol/rpc/peer-contract";
import { EventQueue } from "../../event-queue.ts";
import { messageOf } from "../../message-of.ts";
import type { ModelAdapter, StreamEvent } from "../../providers/model-adapter.ts";
import { newId } from "../../store/new-id.ts";
import { type Caller, strictClient } from "../lanes/strict-client.ts";
import { readStreamEvent } from "./stream-event.ts";
import { toPeerRequest } from "./to-peer-request.ts";

/** Calls the computer of a guest who is connected now. */
export type PeerClient = Caller<typeof PeerContract>;

export interface PeerModel {
  readonly keyId: string;
  /** As the guest's own computer names it. */
  readonly ref: string;
  /** How people are told of it. */
  readonly label: string;
}

/** The guest's thinking is kept under this name, and goes back to their own model alone. */
export const peerProviderType = (keyId: string): string => PEER_MODEL_PREFIX + keyId;

/** A guest's own model, which runs on their computer. */
export function peerAdapter(client: PeerClient, { keyId, ref, label }: PeerModel): ModelAdapter {
  const type = peerProviderType(keyId);
  return {
    type,
    listModels: async () => [],
    // Nobody asks the guest here; a computer that is away shows up as a failed `stream`.
    health: async () => ({ ok: true, latencyMs: null, warnings: [] }),
    stream: (request) =>
      answer(strictClient(PeerContract, client), label, {
        request: toPeerRequest(request, ref, type),
        signal: request.signal,
      }),
  };
}

async function* answer(
  client: PeerClient,
  label: string,
  { request, signal }: { readonly request: PeerChatRequest; readonly signal: AbortSignal },
): AsyncGenerator<StreamEvent, void, undefined> {
  const streamId = newId();
  const events = new EventQueue<StreamEvent>();
  // Listening begins before the call, or the first events could be missed. The notices of all
  // streams come over the same client, so those with another id are skipped, as are events that
  // can't be read.
  const stopListening = client.on("model.event", (sent) => {
    const event = sent.streamId === streamId ? readStreamEvent(sent.event) : null;
    if (event) events.push(withLabel(event, label));
  });

  const unread = new AbortController();
  // Stops for either reason: the caller aborts, or the reader leaves early.
  const stop = AbortSignal.any([signal, unread.signal]);
  const cancel = () => void client.call("model.cancel", { streamId }).catch(() => {});
  stop.addEventListener("abort", cancel, { once: true });

  let failure: unknown = null;
  const call = client.call("model.stream", { streamId, request }, { signal: stop });
  const settled = () => {
    // Once the call has settled there is nothing left to cancel, so the `abort` in the generator's
    // `finally` sends no needless `model.cancel`.
    stop.removeEventListener("abort", cancel);
    events.end();
  };
  // `failure` is set before the queue ends, because `finally` is chained after `catch`. The code
  // behind the loop can therefore rely on it.
  call
    .catch((error: unknown) => {
      failure = error;
    })
    .finally(settled);

  try {
    for await (const event of events) {
      yield event;
      if (event.type === "finish") return;
    }
    // Reached when the queue ended without a `finish` event. It looks at the caller's own signal
    // to tell a wanted stop from a failure.
    yield signal.aborted ? { type: "finish", reason: "aborted" } : unanswered(label, failure);
  } finally {
    stopListening();
    // Whoever stops reading early ends the model's work too.
    unread.abort();
  }
}

function withLabel(event: StreamEvent, label: string): StreamEvent {
  if (event.type !== "finish" || event.reason !== "error" || !event.error) return event;
  const message = `${label} failed: ${event.error.message}`;
  return { ...event, error: { ...event.error, message } };
}

/**
 * A null `failure` means that the call itself succeeded, yet no `finish` came before it.
 */
function unanswered(label: string, failure: unknown): StreamEvent {
  const message =
    failure === null
      ? "The guest’s computer stopped answering."
      : `${label} didn’t answer: ${messageOf(failure)}`;
  return { type: "finish", reason: "error", error: { code: "peer_offline", message } };
}
