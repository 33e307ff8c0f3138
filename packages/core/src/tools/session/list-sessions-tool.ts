import type { SessionStatus } from "@velmora/protocol/domain";
import type { Mode } from "@velmora/protocol/settings";
import { z } from "zod";
import { type AgentTool, type ToolDescribeContext, textOutput } from "../agent-tool.ts";
import { defineTool } from "../define-tool.ts";
import { descriptionLines } from "../description-lines.ts";

export const LIST_SESSIONS_MAX = 30;

export interface ListedSession {
  readonly id: string;
  readonly title: string;
  readonly mode: Mode;
  readonly status: SessionStatus;
  /** The name of the folder that it works in. */
  readonly folder: string | null;
  readonly updatedAt: number;
}

/** The person's other sessions that fit the words, if any are given; the last changed first. */
export type ListSessions = (sessionId: string, query: string | null) => Promise<ListedSession[]>;

/** Chats and Cowork tasks are one to people. */
const MODE_NAMES: Readonly<Record<Mode, string>> = { chat: "Chat", work: "Chat", code: "Code" };

const Input = z.object({
  query: z.string().max(200).optional().describe("Words to look for in titles and messages."),
});

export const createListSessionsTool = (list: ListSessions): AgentTool =>
  defineTool({
    name: "ListSessions",
    description: describe,
    input: Input,
    readOnly: true,
    run: async (input, { sessionId }) => {
      const query = input.query?.trim() || null;
      const sessions = await list(sessionId, query);
      if (sessions.length > 0) {
        const lines = sessions.map(lineOf);
        return textOutput(["The person's other sessions, most recent first:", ...lines].join("\n"));
      }
      return textOutput(
        query === null
          ? "The person has no other chats or Code sessions."
          : `No other session of the person's matches "${query}".`,
      );
    },
  });

function lineOf({ id, title, mode, status, folder, updatedAt }: ListedSession): string {
  const changed = new Date(updatedAt).toISOString().slice(0, 16).replace("T", " ");
  return [
    `- ${id}`,
    `"${title || "Untitled"}"`,
    MODE_NAMES[mode],
    status,
    ...(folder === null ? [] : [`folder ${folder}`]),
    `updated ${changed} UTC`,
  ].join(" · ");
}

function describe({ tier, has }: ToolDescribeContext): string {
  if (tier === "compact") {
    return "Lists the person's other sessions (id, title, status), newest first.";
  }
  const next = has("SendMessage") ? ", then call SendMessage with its id" : "";
  return descriptionLines(
    `Lists the person's other chats and Code sessions, most recent first, at most ${LIST_SESSIONS_MAX}, with id, title, mode, status, folder and when each last changed.`,
    `- Use it to find the session that the person means when they ask you to tell or ask another session something${next}.`,
    "- `query` keeps the sessions whose title or messages match its words.",
  );
}
