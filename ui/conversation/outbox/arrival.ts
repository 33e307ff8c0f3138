import { messageText, type Part } from "@velmora/protocol/messages";
import { isConnectionClosed } from "@velmora/protocol/rpc/rpc-client";
import { getTransport } from "../../client/transport/get-transport.ts";
import type { SessionState } from "../session-state.ts";
import { sessionStores } from "../session-stores.ts";

/**
 * Tells after a failed send whether the backend has the message all the same. Call it before sending:
 * what stands in the conversation then can't be this message.
 */
export function arrivalOf(sessionId: string, parts: readonly Part[]) {
  const read = () => sessionStores.store(sessionId).getState();
  const known = new Set(sentMessages(read()).map(({ id }) => id));
  return async function hasArrived(error: unknown): Promise<boolean> {
    if (!isConnectionClosed(error)) return false;
    await reconnected();
    await sessionStores.reload(sessionId);
    return sentMessages(read()).some(
      (message) => !known.has(message.id) && contentOf(message.parts) === contentOf(parts),
    );
  };
}

const sentMessages = ({ messages, outbox }: SessionState) => [
  ...messages.filter(({ role }) => role === "user"),
  ...outbox,
];

/** Notes that the backend adds to a message make it no other message. */
function contentOf(parts: readonly Part[]): string {
  const files = parts.flatMap((part) => ("blob" in part ? part.blob : []));
  return [messageText(parts), ...files].join("\0");
}

function reconnected(): Promise<void> {
  const transport = getTransport();
  return new Promise((resolve) => {
    const stopListening = transport.onReconnect(() => {
      stopListening();
      resolve();
    });
  });
}
