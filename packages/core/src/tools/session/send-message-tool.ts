import { z } from "zod";
import {
  type AgentTool,
  type ToolDescribeContext,
  type ToolOutput,
  textOutput,
} from "../agent-tool.ts";
import { defineTool } from "../define-tool.ts";
import { descriptionLines } from "../description-lines.ts";

const MESSAGE_MAX_CHARS = 20_000;

/** Answers how the message was delivered, or why it couldn't be. */
export type SendToSession = (fromId: string, to: string, message: string) => Promise<ToolOutput>;

/** @param toParent for sub-agents, who can write only to the agent that started them */
export const createSendMessageTool = (send: SendToSession, toParent = false): AgentTool =>
  defineTool({
    name: "SendMessage",
    description: toParent ? describeToParent : describe,
    input: z.object({
      to: z
        .string()
        .min(1)
        .max(200)
        .describe(toParent ? 'Always "parent".' : "A session id, or a sub-agent's task id."),
      message: z
        .string()
        .min(1)
        .max(MESSAGE_MAX_CHARS)
        .describe("The message, complete in itself."),
    }),
    readOnly: false,
    run: async ({ to, message }, { sessionId }) => {
      const text = message.trim();
      if (text === "") return textOutput("The message is empty.", true);
      return send(sessionId, to.trim(), text);
    },
  });

function describe({ tier, has }: ToolDescribeContext): string {
  if (tier === "compact") {
    return "Sends a message to another of the person's sessions or to a running sub-agent (its task id). Only when the person asks, or a sub-agent needs it.";
  }
  const agent = has("Agent");
  const found = has("ListSessions") ? ", which ListSessions finds" : "";
  return descriptionLines(
    `Sends a message to another of the person's sessions${agent ? ", or to one of your sub-agents while it runs" : ""}.`,
    `- Use it only when the person asks you to tell, ask or hand something to another session${agent ? ", or when a running sub-agent needs a correction or something that it lacks" : ""}. Never start conversations with other sessions on your own.`,
    `- \`to\` is a session id${found}${agent ? ", or a sub-agent's task id as the Agent tool returned it" : ""}.`,
    "- The message arrives in that conversation as a note that names this session, so it must stand on its own. An answer, if one comes, arrives here as a note: carry on working instead of waiting for it with sleep or repeated checks.",
    "- The result says whether the receiver reads it at its next step, has started a turn for it, or has it waiting, and why.",
  );
}

function describeToParent({ tier }: ToolDescribeContext): string {
  if (tier === "compact") {
    return 'Sends a message to the agent that started you (`to`: "parent"). Only for something it needs before your report.';
  }
  return descriptionLines(
    "Sends a message to the agent that started you, your parent session, while you work.",
    "- Use it for what the parent needs before your report: something that blocks you, a finding that changes its plan, a choice that only it can make. Your final report still carries the result.",
    '- Set `to` to "parent". An answer, if one comes, arrives as a note before one of your next steps. A parent that waits for your report reads the message only after you finish.',
  );
}
