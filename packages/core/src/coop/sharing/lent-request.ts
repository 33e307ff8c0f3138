import { Message, type MessageError, type Usage } from "@velmora/protocol/messages";
import { FIRST_FAULT } from "@velmora/protocol/rpc/first-fault";
import { PeerChatRequest } from "@velmora/protocol/rpc/peer-contract";
import { z } from "zod";
import { DEFAULT_CHARS_PER_TOKEN } from "../../agent/context/calibration.ts";
import { requestChars, requestSize } from "../../agent/context/context-size.ts";
import type { ChatRequest } from "../../providers/model-adapter.ts";
import { blobsOf, readBlobs, type ToSharer } from "./share-messages.ts";

/** Why a request of the recipient isn't run; the recipient gets it as the end of its stream. */
export class LentRequestError extends Error {
  override readonly name = "LentRequestError";
  readonly error: MessageError;

  constructor(code: string, message: string, retryable = false) {
    super(message);
    this.error = { code, message, retryable };
  }
}

export interface LentRequest {
  readonly request: PeerChatRequest;
  readonly messages: readonly Message[];
  readonly blobs: ReadonlyMap<string, Uint8Array>;
}

/** Fails unless the request is whole. It must bring every file that it names: ours are not for it. */
export function readLentRequest(asked: Extract<ToSharer, { t: "chat" }>): LentRequest {
  const { data: request } = PeerChatRequest.safeParse(asked.request, FIRST_FAULT);
  const { data: messages } = z.array(Message).safeParse(request?.messages, FIRST_FAULT);
  if (!request || !messages) {
    throw new LentRequestError("provider_error", "The request is malformed.");
  }
  const blobs = readBlobs(asked.blobs);
  if (!blobs || [...blobsOf(messages)].some((sha256) => !blobs.has(sha256))) {
    const incomplete = "An image or file of the request did not arrive whole.";
    throw new LentRequestError("provider_error", incomplete);
  }
  return { request, messages, blobs };
}

/**
 * What a reply used about, for one whose provider never told. Most tell at the end, and a recipient
 * who always cancels just before it would have no limit.
 */
export function estimatedUsage(
  { system, tools = [], messages }: ChatRequest,
  writtenChars: number,
): Usage {
  const tokens = (chars: number) => Math.ceil(chars / DEFAULT_CHARS_PER_TOKEN);
  return {
    input: tokens(requestChars(requestSize(system, tools, messages))),
    output: tokens(writtenChars),
  };
}

/** The sharer's address, sign-in and settings are nothing for the recipient. */
export function toldToRecipient(error: MessageError, baseUrl: string): MessageError {
  const { code, message, retryable = false, retryAfterMs } = error;
  if (code === "provider_auth") {
    return { code, message: "The provider doesn’t accept the sharer’s sign-in.", retryable };
  }
  const host = URL.parse(baseUrl)?.host;
  const hidden = host ? message.replaceAll(` at ${host}`, "").replaceAll(host, "…") : message;
  return { code, message: hidden, retryable, ...(retryAfterMs && { retryAfterMs }) };
}
