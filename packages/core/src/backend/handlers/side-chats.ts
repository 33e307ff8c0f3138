import type { HandlerFamily } from "../handler-family.ts";

export const sideChatHandlers: HandlerFamily = ({ chat, sessionAccess }) => ({
  "sideChats.list": async ({ sessionId }, context) => {
    await sessionAccess.sessionOrThrow(sessionId, context);
    return chat.sideChats(sessionId);
  },
});
