/*
 * Builds the two read-only tools through which a model looks into past conversations: one finds
 * them by words, the other reads a stretch of one. Both describe and check their input and then
 * hand it to a `ChatToolBackend`, which does the looking. The ids in a search result are the input
 * of a read, so a search normally comes first.
 */
import { z } from "zod";
import {
  type AgentTool,
  type ToolDescribeContext,
  type ToolOutput,
  textOutput,
} from "../tools/agent-tool.ts";
import { defineTool } from "../tools/define-tool.ts";
import { descriptionLines } from "../tools/description-lines.ts";
import { CHAT_SEARCH_DEFAULT, CHAT_SEARCH_MAX } from "./chat-search.ts";
import { CHAT_READ_MAX, type ChatReading } from "./read-chat.ts";

/** The person's past conversations, as far as one conversation may see them. */
export interface ChatToolBackend {
  /**
   * Both methods are taken off the backend by destructuring and then called alone, so an
   * implementation can't rely on `this`.
   */
  search(query: string, limit: number | undefined): Promise<string>;
  /**
   * The type leaves out `userId` and `excluded`, so the backend has to fill them in for its own
   * conversation.
   */
  read(reading: Omit<ChatReading, "userId" | "excluded">): Promise<ToolOutput>;
}

export const createChatSearchTool = ({ search }: ChatToolBackend): AgentTool =>
  defineTool({
    name: "ChatSearch",
    description: describeSearch,
    input: z.object({
      query: z.string().min(1).max(200).describe("A few words to look for."),
      limit: z.int().min(1).max(CHAT_SEARCH_MAX).optional(),
    }),
    readOnly: true,
    // A missing limit goes on as undefined: the default that the description names isn't set here
    // but is left to the backend.
    run: async ({ query, limit }) => textOutput(await search(query, limit)),
  });

export const createChatReadTool = ({ read }: ChatToolBackend): AgentTool =>
  defineTool({
    name: "ChatRead",
    description: descriptionLines(
      `Reads part of one of the person's past conversations: at most ${CHAT_READ_MAX} messages, each cut to a few thousand characters.`,
      "- `session_id` from ChatSearch; `around` a message id from it, with `before` and `after` messages around it (2 and 3 by default). Without `around` it reads from the start.",
      "- Read only what you need, and read on from the last id when the answer is further on.",
    ),
    input: z.object({
      session_id: z.string().min(1),
      around: z.string().optional().describe("A message id to read around."),
      before: z.int().min(0).max(5).optional(),
      after: z.int().min(0).max(6).optional(),
    }),
    readOnly: true,
    // `place` holds `around`, `before` and `after` as the model gave them. The 2 and 3 of the
    // description aren't filled in here either.
    run: ({ session_id: sessionId, ...place }) => read({ sessionId, ...place }),
  });

function describeSearch({ tier, has }: ToolDescribeContext): string {
  if (tier === "compact") {
    return `Searches the person's past conversations and returns up to ${CHAT_SEARCH_MAX} matches: session id, title, date and a short snippet.`;
  }
  // Named only when the request offers it, or the text would send the model to a tool that it
  // can't call.
  const around = has("ChatRead") ? " ChatRead shows the messages around a hit." : "";
  return descriptionLines(
    "Searches the person's past conversations (not this one) by the words in them and in their titles.",
    `- Returns up to ${CHAT_SEARCH_MAX} conversations (default ${CHAT_SEARCH_DEFAULT}), best first, each with its session id, the id of the best-matching message, mode, date, title and a short snippet: not whole chats.${around}`,
    "- It matches words, not meaning: search a few times with short, different queries (a name, synonyms, the specific term, another language the person uses) instead of one long sentence.",
    "- Use it when the person refers to an earlier conversation or something you discussed before, or when one would clearly help.",
  );
}
