import type { Message, Part } from "@velmora/protocol/messages";
import type { TemplateOverrides } from "../../prompts/template.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import { requireSession } from "../chat/require-session.ts";
import { mainTranscript, sideChatNote, withSideChatNote } from "../chat/side-chat.ts";
import { roomBudgets } from "./context-room.ts";
import { prepareHistory, type Senders } from "./prepare-history.ts";
import type { RequestContext } from "./request-context.ts";

export interface ModelHistoryDeps {
  readonly repo: Pick<SessionRepo, "getRow" | "history">;
  readonly promptOverrides: () => TemplateOverrides;
  readonly textOf: (blob: string, mime: string) => Promise<string>;
  /** Who wrote what in a shared session; undefined in one that nobody shares. */
  readonly senders: (sessionId: string) => Senders | undefined;
  readonly isRunning: (sessionId: string) => boolean;
  /** The reply that a session is streaming now, which is ahead of the stored one. */
  readonly liveParts: (sessionId: string) => LiveReply | null;
}

export interface LiveReply {
  readonly messageId: string;
  readonly parts: readonly Part[];
}

/** The tools that take images by their id. */
const IMAGE_TOOLS: readonly string[] = ["GenerateImage", "SaveImage", "GenerateVideo"];

/** The conversation as a session's model sees it. */
export class ModelHistory {
  readonly #deps: ModelHistoryDeps;

  constructor(deps: ModelHistoryDeps) {
    this.#deps = deps;
  }

  readonly forModel = async (request: RequestContext): Promise<Message[]> => {
    const { repo, senders, textOf } = this.#deps;
    const { sessionId, mainSessionId, model, tools, threshold, fixedTokens } = request;
    const { resultChars, tailChars } = roomBudgets(threshold - fixedTokens);
    const history = await repo.history(sessionId);
    const shown = mainSessionId
      ? withSideChatNote(history, await this.mainConversation(mainSessionId, tailChars))
      : history;
    return prepareHistory(shown, {
      model: model.info,
      resultChars,
      nameImages: tools.some(({ name }) => IMAGE_TOOLS.includes(name)),
      senders: senders(sessionId),
      textOf,
    });
  };

  /** The note that shows a side chat its main session, with the reply that streams there. */
  async mainConversation(mainSessionId: string, maxChars: number): Promise<string> {
    const { repo, isRunning, liveParts, promptOverrides } = this.#deps;
    const { title } = await requireSession(repo, mainSessionId);
    const history = await repo.history(mainSessionId);
    const live = liveParts(mainSessionId);
    const messages = history.map((message) =>
      message.id === live?.messageId ? { ...message, parts: [...live.parts] } : message,
    );
    const transcript = mainTranscript(messages, maxChars);
    return sideChatNote(title, isRunning(mainSessionId), transcript, promptOverrides());
  }
}
