import { ChatService } from "../../agent/chat-service.ts";
import type { Area } from "../area.ts";
import { chatDependencies } from "../chat-dependencies.ts";
import type { Services } from "../services.ts";

export interface ChatServices {
  readonly chat: ChatService;
}

export const chat: Area = { build };

function build(services: Services): ChatServices {
  return { chat: new ChatService(chatDependencies(services)) };
}
