import type { SessionSummary } from "@velmora/protocol/domain";
import type { Message } from "@velmora/protocol/messages";
import type { ReportMessage } from "@velmora/protocol/report-chat";
import { cutText } from "../../cut-text.ts";
import { type PrivateWords, scrubSecrets } from "../redaction/scrub-secrets.ts";
import { reportMessage, SUB_AGENT } from "./report-message.ts";

export interface ChildFacts extends Pick<SessionSummary, "title" | "mode" | "status"> {
  readonly messages: readonly Message[];
}

/** Undefined for a session that isn't one of this conversation's sub-agents. */
export type ReadSubAgent = (sessionId: string) => Promise<ChildFacts | undefined>;

interface Attaching {
  readonly newestFirst: readonly ReportMessage[];
  /** The whole conversation, in which the excerpt's messages have their index. */
  readonly messages: readonly Message[];
  readonly child: ReadSubAgent;
  readonly words: PrivateWords;
  /** In bytes. */
  readonly room: number;
}

const CHILD_MESSAGES = 6;
const LEAST_ROOM = 20_000;

/** Adds to the calls that started sub-agents how each of those ended. */
export async function attachSubAgents(to: Attaching): Promise<void> {
  let { room } = to;
  for (const message of to.newestFirst) {
    if (room < LEAST_ROOM) return;
    for (const part of to.messages[message.index]?.parts ?? []) {
      if (part.type !== "tool_call" || part.childSessionId === undefined) continue;
      const id = cutText(part.id, 120);
      const call = message.parts.find((one) => one.type === "tool_call" && one.id === id);
      // One that can't be read isn't told of.
      const facts = await to.child(part.childSessionId).catch(() => undefined);
      if (call?.type !== "tool_call" || !facts) continue;
      const child = aboutChild(facts, to.words);
      const bytes = Buffer.byteLength(JSON.stringify(child));
      if (bytes > room) continue;
      call.child = child;
      room -= bytes;
    }
  }
}

function aboutChild({ title, mode, status, messages }: ChildFacts, words: PrivateWords) {
  const first = Math.max(0, messages.length - CHILD_MESSAGES);
  return {
    title: cutText(scrubSecrets(title, words), 300),
    ...{ mode, status, messageCount: messages.length },
    messages: messages
      .slice(first)
      .map((message, at) => reportMessage(message, first + at, SUB_AGENT, words)),
  };
}
