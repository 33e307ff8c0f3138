/*
 * Answers the calls that list, create, change, copy, delete and watch conversations. Listing,
 * creating and updating are handed on whole; the handlers that act on a session by themselves
 * mostly look it up first with the caller's context, so that a failed lookup ends the call before
 * anything is changed. What has changed is then broadcast to the person concerned. Subscribe,
 * unsubscribe and leave share the connection's set of subscriptions, and presence goes out only
 * after that set has been changed.
 */
import type { SessionSummary } from "@velmora/protocol/domain";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { isTemporary } from "../../sessions/temporary.ts";
import { coopSnapshot, coopView, notifyParticipants } from "../coop/coop-views.ts";
import { workspaceErrors } from "../error-wrappers.ts";
import { me } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";
import { createSession } from "../sessions/create-session.ts";
import { listSessions } from "../sessions/list-sessions.ts";
import { ownSession } from "../sessions/own-session.ts";
import { removeConversation } from "../sessions/remove-conversations.ts";
import { updateSession } from "../sessions/update-session.ts";

export const sessionHandlers: HandlerFamily = (services) => {
  const { sessions, sessionAccess, chat, coop, broadcasts, temporaryChats } = services;

  // Returns the copy, so that both forking handlers can end with this call. The projects event is
  // sent only for a copy that lies in a project.
  const announceCopy = (userId: string, copy: SessionSummary) => {
    broadcasts.sessionChanged(userId, copy);
    if (copy.projectId !== null) broadcasts.emitToUser(userId, "projects.changed", {});
    return copy;
  };

  return {
    "sessions.list": (filter, context) => listSessions(services, filter, context),

    "sessions.create": (wanted, context) => createSession(services, wanted, context),

    "sessions.update": (change, context) => updateSession(services, change, context),

    "sessions.move": async ({ id, workspaceId }, context) => {
      const session = await ownSession(services, id, context);
      // Both conditions must hold for a move: the session already has a folder, and it has no
      // parent. Anything else is refused before the chat is touched.
      if (session.workspaceId === null || session.parentSessionId !== null) {
        throw appError("invalid_request", "This session can’t change folder.");
      }
      return workspaceErrors(() => chat.moveTo(id, workspaceId));
    },

    "sessions.fork": async ({ id }, context) => {
      // Called for its throw alone; the session itself is not needed.
      await sessionAccess.sessionOrThrow(id, context);
      return announceCopy(me(context).id, await sessions.fork(id));
    },

    "sessions.continueInCowork": async ({ id }, context) => {
      const { mode, temporary } = await sessionAccess.sessionOrThrow(id, context);
      // Both refusals come before the fork, so no copy is left behind when one of them is thrown.
      if (mode !== "chat") {
        throw appError("unsupported", "Only a chat can be continued in Cowork.");
      }
      if (isTemporary({ temporary })) {
        throw appError("unsupported", "A temporary chat can’t be continued in Cowork.");
      }
      return announceCopy(me(context).id, await sessions.fork(id, "work"));
    },

    "sessions.markSeen": async ({ id }, context) => {
      const { as } = await sessionAccess.sessionFor(id, context, "sessions.markSeen");
      const { id: userId } = me(context);
      // A participant other than the host has a view of their own. Only that is marked as seen,
      // and the session's own mark, which the lines below change, stays as it is.
      if (as && as.role !== "host") {
        coop.changeOwnView(id, userId, { finishedUnseenAt: null });
        await notifyParticipants(services, id, [userId]);
        return { ok: true };
      }
      const seen = await sessions.markSeen(id);
      // Without a session in return there is nothing to announce, and the caller still gets ok.
      if (seen) broadcasts.sessionChanged(userId, await coopView(services, seen, userId));
      return { ok: true };
    },

    "sessions.delete": async ({ id }, context) => {
      await removeConversation(services, await ownSession(services, id, context));
      return { ok: true };
    },

    "sessions.subscribe": async ({ id }, context) => {
      const { as } = await sessionAccess.sessionFor(id, context, "sessions.subscribe");
      // Before the snapshot is taken, so that no event falls between the two.
      context.connection.subscriptions.add(id);
      if (as) coop.sendPresence(id);
      return coopSnapshot(services, await chat.snapshot(id), me(context).id);
    },

    "sessions.unsubscribe": ({ id }, { connection }) => {
      connection.subscriptions.delete(id);
      coop.sendPresence(id);
      return { ok: true };
    },

    "sessions.leave": async ({ id }, context) => {
      const { as } = await sessionAccess.sessionFor(id, context, "sessions.leave");
      context.connection.subscriptions.delete(id);
      // Someone else's departure must not remove the host's chat, so this returns before the
      // clean-up.
      if (as && as.role !== "host") {
        coop.sendPresence(id);
        return { deleted: false };
      }
      await temporaryChats.removeUnused([id]);
      // The clean-up may leave the chat in place, so the row is read again: only a missing row
      // counts as deleted.
      return { deleted: (await sessions.getRow(id)) === undefined };
    },

    "sessions.keep": async ({ id }, context) => {
      const session = await ownSession(services, id, context);
      if (session.parentSessionId !== null) {
        throw appError("invalid_request", "A side chat is kept with the chat it belongs to.");
      }
      // Keeping a chat that isn't temporary is no error. The caller gets the session as it stands,
      // and nothing is written or broadcast.
      if (!isTemporary(session)) return sessionAccess.sessionOrThrow(id, context);
      const kept = await sessions.keep(id);
      broadcasts.sessionChanged(me(context).id, kept);
      return kept;
    },
  };
};
