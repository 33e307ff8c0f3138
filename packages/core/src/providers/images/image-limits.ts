import type { Message, MessageError } from "@velmora/protocol/messages";
import { adapterOperations } from "../adapter-operations.ts";
import type { AdapterDeps, ChatRequest, ModelAdapter, StreamEvent } from "../model-adapter.ts";
import type { BlobOverlay } from "./blob-overlay.ts";
import { fitMessages, REFUSED_NOTE } from "./fit-messages.ts";
import type { ImagePolicy } from "./image-policies.ts";
import { imagesOf, replaceImages } from "./message-images.ts";

const MOST_RETRIES = 2;

/**
 * Sends only images that the provider takes, and where it still refuses one, sends the request
 * again without images: an image must not end a conversation.
 */
export function withImageLimits(
  adapter: ModelAdapter,
  overlay: BlobOverlay,
  policy: ImagePolicy,
  readBlob: AdapterDeps["readBlob"],
): ModelAdapter {
  const { forUser: _, countTokens, ...operations } = adapterOperations(adapter);
  /** Lasts as long as the adapter: an image refused once is left out of all later requests. */
  const rejected = new Set<string>();
  const fitted = async <Request extends Pick<ChatRequest, "messages">>(request: Request) => {
    const messages = await fitMessages(request.messages, policy, readBlob, overlay, rejected);
    return messages === request.messages ? request : { ...request, messages };
  };
  return {
    ...operations,
    countTokens: countTokens && (async (request) => countTokens(await fitted(request))),
    async *stream(request) {
      let current = await fitted(request);
      for (let retries = 0; ; ) {
        const events = adapter.stream(current)[Symbol.asyncIterator]();
        try {
          let next = await events.next();
          const retry =
            !next.done &&
            isRefusal(next.value) &&
            hasImages(current) &&
            retries < MOST_RETRIES &&
            !request.signal.aborted;
          if (!retry) {
            for (; !next.done; next = await events.next()) yield next.value;
            return;
          }
        } finally {
          await events.return?.();
        }
        // The newest images are what the person is asking about: they go last.
        const stripped = stripImages(current.messages, retries === 0, rejected);
        const { messages } = stripped.changed
          ? stripped
          : stripImages(current.messages, false, rejected);
        retries = hasImages({ messages }) ? 1 : MOST_RETRIES;
        current = { ...current, messages };
      }
    },
  };
}

/** Puts notes in the place of images and remembers these as rejected. */
function stripImages(
  messages: readonly Message[],
  keepLast: boolean,
  rejected: Set<string>,
): { readonly messages: readonly Message[]; readonly changed: boolean } {
  const images = imagesOf(keepLast ? messages.slice(0, -1) : messages);
  for (const image of images) rejected.add(image.blob);
  const notes = new Map(images.map((image) => [image, [REFUSED_NOTE]]));
  return { messages: replaceImages(messages, notes), changed: images.length > 0 };
}

const COMPLAINT = new RegExp(
  [
    "dimension|pixel|too large|too big|exceed|resolution|too many|at most|maximum|limit",
    "does not match|media.?type|could not (?:process|decode|read)|unable to (?:process|decode)",
    "invalid|unsupported|corrupt|cannot identify",
  ].join("|"),
  "i",
);

export function refusesImage(error: MessageError | undefined): boolean {
  return !!error && /\bimages?\b/i.test(error.message) && COMPLAINT.test(error.message);
}

function isRefusal(event: StreamEvent): boolean {
  return event.type === "finish" && event.reason === "error" && refusesImage(event.error);
}

function hasImages({ messages }: Pick<ChatRequest, "messages">): boolean {
  return imagesOf(messages).length > 0;
}
