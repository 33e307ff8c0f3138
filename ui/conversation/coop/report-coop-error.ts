import { toast } from "sonner";
import { describeError, errorCode } from "../../client/describe-error.ts";
import { sessionStores } from "../session-stores.ts";

/** Shows a failure where it belongs: a shared session has places of its own for some of them. */
export function reportCoopError(sessionId: string | null, error: unknown): void {
  const { message } = describeError(error);
  const code = errorCode(error);
  if (isServerUpdatingError(error)) toast.info(message);
  else if (code === "host_away") {
    if (sessionId) sessionStores.markHostAway(sessionId);
  } else if (code === "invalid_request" && sessionId && sessionStores.isShared(sessionId)) {
    sessionStores.showCoopNotice(sessionId, message);
  } else toast.error(message);
}

export const isServerUpdatingError = (error: unknown) => errorCode(error) === "updating";
