/*
 * Judges from the session's last assistant message whether the person has to answer before the
 * work goes on. The message's text parts are joined and trimmed, and their end is put to the
 * decision service as a yes-or-no question. A pattern on the closing question mark decides when
 * helpers are off, the service isn't ready or no answer comes back.
 */
import type { DecisionQuestion } from "@velmora/protocol/decisions";
import { cutToEnd } from "../../cut-text.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { ToolServices } from "../tool-services.ts";

const REPLY_END_CHARS = 2_000;
const ANSWER_MS = 8_000;

const ENDS_ASKING: DecisionQuestion = {
  name: "asks",
  type: "yesno",
  instructions:
    "This is the end of an AI agent’s reply to the person it works for. Does it end by asking the person something they must answer before the work can go on: a question, a choice between options, or a permission?",
};

/** Whether the model's last reply ends by asking the person something. */
export async function endsAsking(
  sessionId: string,
  repo: Pick<SessionRepo, "branch">,
  { service, uses }: ToolServices["decisions"],
  signal: AbortSignal,
): Promise<boolean> {
  const { messages } = await repo.branch(sessionId);
  const reply = messages.findLast(({ role }) => role === "assistant");
  const texts = reply?.parts.flatMap((part) => (part.type === "text" ? [part.text] : [])) ?? [];
  const text = texts.join("").trim();
  // Covers both a session without a reply and a reply without text, such as one of tool calls
  // alone, before the service is asked.
  if (text === "") return false;

  const result =
    uses().helpers && service.ready()
      ? await service.ask(cutToEnd(text, REPLY_END_CHARS), [ENDS_ASKING], {
          purpose: "whether the reply asks something",
          priority: "background",
          timeoutMs: ANSWER_MS,
          signal,
        })
      : null;
  const answer = result?.answers[0];
  // The pattern allows bold marks after the question mark, so "**go on?**" counts, while "it?)"
  // doesn't.
  return answer?.type === "yesno" ? answer.probability >= 0.5 : /\?(?:\*\*)?\s*$/.test(text);
}
