/*
 * Answers the chat calls by settling who may act in a session and then handing over to the chat
 * service. Calls that start a turn go through `writerIn`, which also checks the device and notes
 * where the person writes from; those that bring message parts have them reduced and checked next.
 * Calls that only stop, answer or look need the access check alone. The caller's place goes on to
 * the service as `by`, which is undefined in a session without places.
 */
import type { Part } from "@velmora/protocol/messages";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { sessionUsage } from "../../usage/session-usage.ts";
import { coopSnapshot } from "../coop/coop-views.ts";
import { me, shared } from "../handler-checks.ts";
import type { CallContext, HandlerFamily } from "../handler-family.ts";
import { onlyOnItsDevice, ownBlobsOnly } from "../sessions/message-checks.ts";
import { ownSession } from "../sessions/own-session.ts";
import { writtenParts } from "../sessions/written-parts.ts";

export const chatHandlers: HandlerFamily = (services) => {
  const { chat, database, sessionAccess, writtenFrom } = services;

  /** The caller's place in a session, where it has people with places. */
  const placeIn = async (sessionId: string, context: CallContext, procedure: string) => {
    // Access is asked for under the name of the procedure, so a new handler has to pass its own
    // name and not that of the one it was copied from.
    const { as } = await sessionAccess.sessionFor(sessionId, context, procedure);
    return as ?? undefined;
  };

  /** The same for what starts a turn, which the session's model has to be able to answer from here. */
  const writerIn = async (sessionId: string, context: CallContext, procedure: string) => {
    const by = await placeIn(sessionId, context, procedure);
    // This comes before the two notes below, so a call that is refused for its device doesn't
    // count as heard from there.
    await onlyOnItsDevice(services, sessionId, context);
    chat.heardFrom(sessionId, context.connection.client.clientKind);
    await writtenFrom.heard(sessionId, context.connection);
    return by;
  };

  const checkedParts = async (parts: readonly Part[], context: CallContext) => {
    // The parts are reduced first, so the blob check sees only what will be stored. Callers must
    // pass on the list returned here, not the parts that came in.
    const written = writtenParts(parts);
    await ownBlobsOnly(services, written, context);
    return written;
  };

  return {
    "chat.send": async ({ sessionId, parentId, parts, ...options }, context) => {
      // Access is settled before the parts are looked at, so someone without access is refused
      // whatever the message holds.
      const by = await writerIn(sessionId, context, "chat.send");
      const written = await checkedParts(parts, context);
      const userMessageId = await chat.send(sessionId, written, parentId, by, options);
      return { userMessageId };
    },

    "chat.queue": async ({ sessionId, parts, ...options }, context) => {
      const by = await writerIn(sessionId, context, "chat.queue");
      const written = await checkedParts(parts, context);
      // The answer goes back as the service gives it, with the message's id and whether it really
      // had to wait.
      return chat.queue(sessionId, written, by, options);
    },

    "chat.edit": async ({ sessionId, messageId, parts }, context) => {
      const by = await writerIn(sessionId, context, "chat.edit");
      const written = await checkedParts(parts, context);
      const userMessageId = await chat.edit(sessionId, messageId, written, by);
      return { userMessageId };
    },

    "chat.retry": async ({ sessionId, messageId }, context) => {
      // A retry brings no parts of its own, so there is nothing to check beyond the right to
      // write.
      const by = await writerIn(sessionId, context, "chat.retry");
      await chat.retry(sessionId, messageId, by);
      return { ok: true };
    },

    "chat.continue": async ({ sessionId }, context) => {
      const by = await writerIn(sessionId, context, "chat.continue");
      await chat.continue(sessionId, by);
      return { ok: true };
    },

    "chat.sendNow": async ({ sessionId, id }, context) => {
      const by = await writerIn(sessionId, context, "chat.sendNow");
      await chat.sendNow(sessionId, id, by);
      return { ok: true };
    },

    "chat.unqueue": async ({ sessionId, id }, context) => {
      // Taking a message back starts no turn, so the place is enough and the device doesn't
      // matter.
      const by = await placeIn(sessionId, context, "chat.unqueue");
      return { parts: await chat.unqueue(sessionId, id, by) };
    },

    "chat.stop": async ({ sessionId }, context) => {
      await chat.stop(sessionId, await placeIn(sessionId, context, "chat.stop"));
      return { ok: true };
    },

    "chat.secondOpinion": async ({ sessionId, messageId, model }, context) => {
      const { as } = await sessionAccess.sessionFor(sessionId, context, "chat.secondOpinion");
      // Unlike `placeIn`, this doesn't let a missing place through: in a conversation without
      // places the call is refused as an invalid request.
      const by = shared(as);
      await chat.secondOpinion(sessionId, messageId, model, by);
      return { ok: true };
    },

    "chat.react": async ({ sessionId, messageId, emoji, on }, context) => {
      const { as } = await sessionAccess.sessionFor(sessionId, context, "chat.react");
      const by = shared(as);
      await chat.react(sessionId, messageId, emoji, on, by);
      return { ok: true };
    },

    "chat.switchBranch": async ({ sessionId, messageId }, context) => {
      await sessionAccess.sessionOrThrow(sessionId, context);
      const snapshot = await chat.switchBranch(sessionId, messageId);
      // The service's snapshot isn't returned as it is, but first made into the view for the
      // calling user.
      return coopSnapshot(services, snapshot, me(context).id);
    },

    "chat.respond": async ({ sessionId, interactionId, answer }, context) => {
      const by = await placeIn(sessionId, context, "chat.respond");
      // Without a place there is nobody else whom the question could be meant for, so this check
      // is skipped.
      if (by && !(await chat.mayRespond(sessionId, interactionId, by))) {
        throw appError("forbidden", "This one is for someone else to answer.");
      }
      // The question may have been answered while the check above was awaited. False covers that
      // case as well as an id that was never asked.
      if (!chat.respond(sessionId, interactionId, answer, by)) {
        throw appError("not_waiting", NOT_WAITING);
      }
      return { ok: true };
    },

    "chat.changePreview": async ({ sessionId, interactionId }, context) => {
      await sessionAccess.sessionFor(sessionId, context, "chat.changePreview");
      const preview = await chat.changePreview(sessionId, interactionId);
      if (!preview) throw appError("not_waiting", NOT_WAITING);
      return preview;
    },

    "chat.editPreview": async ({ sessionId, callId }, context) => {
      await sessionAccess.sessionFor(sessionId, context, "chat.editPreview");
      const preview = await chat.editPreview(sessionId, callId);
      if (!preview) throw appError("not_found", "That edit is not in this conversation.");
      return preview;
    },

    "chat.goal": async ({ sessionId, goal }, context) => {
      // A session with a parent, such as a side chat, takes no goal; only the conversation at the
      // top does.
      if ((await ownSession(services, sessionId, context)).parentSessionId !== null) {
        throw appError("unsupported", "A goal is set in the conversation itself.");
      }
      await chat.setGoal(sessionId, goal);
      return { ok: true };
    },

    "chat.compact": async ({ sessionId, focus }, context) => {
      await sessionAccess.sessionOrThrow(sessionId, context);
      await chat.compact(sessionId, focus);
      return { ok: true };
    },

    "chat.contextBreakdown": async ({ sessionId }, context) => {
      await sessionAccess.sessionFor(sessionId, context, "chat.contextBreakdown");
      return {
        context: await chat.contextUsage(sessionId),
        usage: sessionUsage(database, sessionId),
      };
    },
  };
};

/**
 * Stands below the handlers that use it, which works because they read it only when a call comes
 * in, after the module has loaded.
 */
const NOT_WAITING = "This question was already answered or the response stopped.";
