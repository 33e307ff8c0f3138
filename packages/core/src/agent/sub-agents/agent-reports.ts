/*
 * Turns the end of a sub-agent's conversation into a status and the text that its parent's model
 * reads. agentEnd judges by the last message and the last assistant reply; withUnread then appends
 * what was sent too late to be read.
 */
import { type Message, messageText } from "@velmora/protocol/messages";
import { SUB_AGENT_STOPPED } from "@velmora/protocol/tool-texts";
import { type ToolOutput, textOutput } from "../../tools/agent-tool.ts";
import type { TaskEnd } from "./background-tasks.ts";

/** How a sub-agent ended, and what its parent's model reads of it. */
export interface AgentEnd {
  readonly status: TaskEnd;
  readonly output: ToolOutput;
}

export const STOPPED: AgentEnd = {
  status: "stopped",
  output: textOutput(`${SUB_AGENT_STOPPED}.`, true),
};

const STEP_LIMIT_REACHED =
  "The sub-agent stopped at its step limit before it wrote a report, so its work may be unfinished.";

export const failed = (sentence: string): AgentEnd => ({
  status: "failed",
  output: textOutput(sentence, true),
});

/** What the sub-agent's conversation says of its end. */
export function agentEnd(messages: readonly Message[]): AgentEnd {
  const last = messages.at(-1);
  const replies = messages.filter(({ role }) => role === "assistant");
  // Comes first, so an aborted sub-agent counts as stopped whatever error its last message also
  // carries.
  if (last?.stopReason === "aborted") return STOPPED;
  if (replies.at(-1)?.error?.code === "max_steps") {
    // The reply at the limit may hold no text, so the latest one with words is quoted: of "Step
    // 1", "Step 2" and an empty reply it is "Step 2".
    const words = replies.map(({ parts }) => messageText(parts).trim()).findLast((text) => text);
    return failed(
      words ? `${STEP_LIMIT_REACHED} Its last message:\n\n${words}` : STEP_LIMIT_REACHED,
    );
  }
  // An empty reply isn't a failure: empty_output falls through to "done" and the sentence about a
  // missing report.
  if (last?.error && last.error.code !== "empty_output")
    return failed(`The sub-agent failed: ${last.error.message}`);
  const report = last?.role === "assistant" ? reportText(last) : "";
  const output = textOutput(report || "The sub-agent finished without a report.");
  return { status: "done", output };
}

/** Adds the messages that were sent to a sub-agent after its last request. */
export function withUnread(end: AgentEnd, unread: readonly string[]): AgentEnd {
  if (unread.length === 0) return end;
  const these = unread.length === 1 ? "this message" : "these messages";
  const lines = unread.map((message) => `- ${message}`);
  const text = `\n\nThe sub-agent ended before reading ${these} sent to it:\n${lines.join("\n")}`;
  // Builds a new array instead of pushing, since end may be the shared STOPPED constant.
  const content = [...end.output.content, { type: "text" as const, text }];
  return { ...end, output: { ...end.output, content } };
}

const reportText = ({ parts }: Message): string =>
  parts
    .flatMap((part) => (part.type === "text" ? part.text : []))
    .join("\n")
    .trim();
