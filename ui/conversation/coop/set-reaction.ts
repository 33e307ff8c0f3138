/*
 * Sends a reaction's new on or off value and passes a failed call to `reportCoopError`, so callers
 * needn't catch it.
 */
import { rpcClient } from "../../client/rpc-client.ts";
import { reportCoopError } from "./report-coop-error.ts";

/** The message's reactions follow by event. */
export function setReaction(
  sessionId: string,
  messageId: string,
  emoji: string,
  on: boolean,
): Promise<unknown> {
  return rpcClient
    .call("chat.react", { sessionId, messageId, emoji, on })
    .catch((error) => reportCoopError(sessionId, error));
}
