/*
 * Asks a decision model whether part of a conversation holds anything lasting, and turns only a
 * clearly low probability into false.
 */
import type { DecisionQuestion } from "@velmora/protocol/decisions";
import type { DecisionModels } from "../agent/tool-services.ts";
import { cutToEnd } from "../cut-text.ts";

/**
 * A probability of 0.14 gives false, while 0.15 already gives null.
 */
const NOTHING_BELOW = 0.15;
const MAX_CHARS = 24_000;

const QUESTION: DecisionQuestion = {
  name: "remember",
  type: "yesno",
  instructions:
    "This is part of a conversation between a person and their AI assistant. Does it show something lasting worth remembering for their later conversations: a preference, a fact about them, their work or their people, a decision, an ongoing project, or something they asked to be remembered? Small talk and one-off questions don’t count.",
};

/** False when there surely is nothing to remember, else null: it never says that there is. */
export async function worthRemembering(
  decisions: Pick<DecisionModels, "ask">,
  transcript: string,
): Promise<false | null> {
  const result = await decisions.ask(cutToEnd(transcript, MAX_CHARS), [QUESTION], {
    purpose: "memory",
    priority: "background",
    timeoutMs: 30_000,
  });
  const answer = result?.answers[0];
  // A missing result or an answer of another type also ends in null, so a caller that skips its
  // work on false does so only after a real answer.
  return answer?.type === "yesno" && answer.probability < NOTHING_BELOW ? false : null;
}
