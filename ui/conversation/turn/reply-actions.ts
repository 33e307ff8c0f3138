import { rpcClient } from "../../client/rpc-client.ts";
import { toastError } from "../../client/toast-error.ts";
import { reportCoopError } from "../coop/report-coop-error.ts";
import { resetSessionFromSnapshot } from "../session-stores.ts";

export async function retryReply(sessionId: string, messageId: string): Promise<void> {
  try {
    await rpcClient.call("chat.retry", { sessionId, messageId });
  } catch (error) {
    reportCoopError(sessionId, error);
  }
}

/** Goes on with a reply that a restart cut off. */
export async function continueReply(sessionId: string): Promise<void> {
  try {
    await rpcClient.call("chat.continue", { sessionId });
  } catch (error) {
    reportCoopError(sessionId, error);
  }
}

/** The session keeps the model for its next turns. */
export async function retryWithModel(
  sessionId: string,
  messageId: string,
  model: string,
): Promise<void> {
  try {
    await rpcClient.call("sessions.update", { id: sessionId, model });
    await rpcClient.call("chat.retry", { sessionId, messageId });
  } catch (error) {
    toastError(error);
  }
}

/** Shows another version of a message, and what followed it. */
export async function switchToSibling(sessionId: string, messageId: string): Promise<void> {
  try {
    const snapshot = await rpcClient.call("chat.switchBranch", { sessionId, messageId });
    resetSessionFromSnapshot(sessionId, snapshot);
  } catch (error) {
    toastError(error);
  }
}
