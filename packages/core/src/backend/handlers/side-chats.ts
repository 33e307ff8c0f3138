/*
 * Starts and lists the side chats of a session. A start is announced to the person afterwards, so
 * that their windows can read the list again.
 */
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { me } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";
import { ownSession } from "../sessions/own-session.ts";

export const sideChatHandlers: HandlerFamily = (services) => ({
  "sideChats.start": async ({ sessionId, question }, context) => {
    const { chat, broadcasts } = services;
    const session = await ownSession(services, sessionId, context);
    // A side chat has a parent itself, so this keeps side chats one level deep.
    if (session.parentSessionId !== null) {
      throw appError("unsupported", "Side chats start from a main session.");
    }
    const sideChat = await chat.startSideChat(sessionId, question);
    broadcasts.emitToUser(me(context).id, "sideChats.changed", { sessionId });
    return sideChat;
  },

  "sideChats.list": async ({ sessionId }, context) => {
    // Called for its throw: the list is read only if the caller can open the session.
    await services.sessionAccess.sessionOrThrow(sessionId, context);
    return services.chat.sideChats(sessionId);
  },
});
