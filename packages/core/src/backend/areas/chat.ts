/*
 * Builds the one ChatService from dependencies that are gathered elsewhere, and names the handlers
 * for sessions, chats, side chats and tasks. Areas earlier in the list, such as the connectors,
 * can reach `services.chat` just inside callbacks that run later.
 */
import { ChatService } from "../../agent/chat-service.ts";
import type { Area } from "../area.ts";
import { chatDependencies } from "../chat-dependencies.ts";
import { chatHandlers } from "../handlers/chat.ts";
import { sessionHandlers } from "../handlers/sessions.ts";
import { sideChatHandlers } from "../handlers/side-chats.ts";
import { taskHandlers } from "../handlers/tasks.ts";
import type { Services } from "../services.ts";

export interface ChatServices {
  readonly chat: ChatService;
}

export const chat: Area = {
  build,
  handlers: [sessionHandlers, chatHandlers, sideChatHandlers, taskHandlers],
};

function build(services: Services): ChatServices {
  return { chat: new ChatService(chatDependencies(services)) };
}
