/*
 * Lists a session's checkpoints and rewinds a session to one of its messages, putting back the
 * files, the conversation or both. A rewind is refused while a response is running. The answer
 * holds what was restored, an empty list when files weren't asked for, and a new snapshot made for
 * the caller.
 */
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { coopSnapshot } from "../coop/coop-views.ts";
import { workspaceErrors } from "../error-wrappers.ts";
import { me } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";
import { ownSession } from "../sessions/own-session.ts";

export const checkpointHandlers: HandlerFamily = (services) => ({
  "checkpoints.list": async ({ sessionId }, context) => {
    await services.sessionAccess.sessionFor(sessionId, context, "checkpoints.list");
    return services.checkpoints.list(sessionId);
  },

  "checkpoints.rewind": async ({ sessionId, messageId, files, conversation }, context) => {
    const { chat, checkpoints, workspaces } = services;
    const session = await ownSession(services, sessionId, context);
    if (chat.isRunning(sessionId)) {
      throw appError("busy", "Stop the response before rewinding.");
    }
    // A null recorded id falls back to the session's own folder, and only when both are null is
    // there nothing to open. The folder is opened under the caller's id.
    const openFolder = (recorded: string | null) => {
      const id = recorded ?? session.workspaceId;
      if (id === null) {
        throw appError("invalid_request", "This session has no folder to restore files in.");
      }
      return workspaceErrors(() => workspaces.open(me(context).id, id));
    };
    const restored = files ? await checkpoints.rewind(sessionId, messageId, openFolder) : [];
    // Last, so that a file that can't be restored leaves the conversation as it was.
    if (conversation) await chat.rewindTo(sessionId, messageId);
    const snapshot = await chat.snapshot(sessionId);
    return { restored, snapshot: await coopSnapshot(services, snapshot, me(context).id) };
  },
});
