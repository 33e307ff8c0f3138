/*
 * Reads a decision service's reply, in either format, into one answer per question. Answers are
 * first matched to questions by name or position, then each is read by itself, so a bad one
 * becomes a refusal without spoiling the others. Only a reply without any collection of answers
 * throws.
 */
import type {
  DecideResult,
  DecisionAnswer,
  DecisionQuestion,
  DecisionServiceType,
} from "@velmora/protocol/decisions";
import { arr, isRecord, num, rec, str } from "../loose-values.ts";

export interface Decision extends Pick<DecideResult, "answers" | "usage"> {
  /** As the service names it, if it does. */
  readonly model: string | undefined;
}

/** The answers in the order of the questions. Fails on a reply that holds none. */
export function parseDecision(
  reply: unknown,
  questions: readonly DecisionQuestion[],
  dialect: DecisionServiceType,
): Decision {
  if (!isRecord(reply))
    throw new Error("The decision service sent something that isn’t an answer.");
  const answers = answersByName(reply.answers, questions);
  const usage = rec(reply.usage);
  return {
    answers: questions.map((question) =>
      readAnswer(question, rec(answers.get(question.name)), dialect),
    ),
    model: str(reply.model),
    usage: {
      inputTokens: Math.round(num(usage.input_tokens) ?? 0),
      outputTokens: Math.round(num(usage.output_tokens) ?? 0),
    },
  };
}

/**
 * Takes an object keyed by name or an array. In an array, an answer without a name gets that of
 * the question at its position, and of two with the same name the later one wins.
 */
function answersByName(
  answers: unknown,
  questions: readonly DecisionQuestion[],
): ReadonlyMap<string | undefined, unknown> {
  if (isRecord(answers)) return new Map(Object.entries(answers));
  if (!Array.isArray(answers)) throw new Error("The decision service’s answer has no answers.");
  return new Map(
    answers.map((answer, place) => [str(rec(answer).name) ?? questions[place]?.name, answer]),
  );
}

function readAnswer(
  question: DecisionQuestion,
  answer: Readonly<Record<string, unknown>>,
  dialect: DecisionServiceType,
): DecisionAnswer {
  const { name, type, options = [] } = question;
  const refusal = { type: "refusal", name } as const;
  if (type === "yesno") {
    // The formats differ in the field for yes or no. The answer's type isn't checked here, and a
    // number out of range is clamped: 1.4 becomes 1.
    const probability = num(dialect === "systemone" ? answer.noul : answer.probability);
    if (probability === undefined) return refusal;
    return { type, name, probability: Math.min(1, Math.max(0, probability)) };
  }

  if (answer.type !== type) return refusal;
  // Choices are keyed by the option's value, scores by the level's position: "middle" in low,
  // middle, high is looked up as "1".
  const keyOf = (value: string, place: number) => (type === "choice" ? value : String(place));
  const byKey = probabilitiesByKey(answer.probabilities);
  // Follows the question's options, so options that the service made up are dropped and those it
  // left out count as 0.
  const probabilities = options.map(({ value }, place) => ({
    value,
    probability: byKey.get(keyOf(value, place)) ?? 0,
  }));
  // Of equals the first wins. Without options this is -Infinity and likeliest is -1, which makes a
  // choice a refusal and a score level 0.
  const highest = Math.max(...probabilities.map(({ probability }) => probability));
  const likeliest = probabilities.findIndex(({ probability }) => probability === highest);
  const confidence = num(answer.confidence) ?? null;

  if (type === "choice") {
    // A service may send true where the option's value is the text "true".
    const told = typeof answer.choice === "boolean" ? String(answer.choice) : answer.choice;
    const named = options.find(({ value }) => value === told);
    // A choice that isn't among the options is ignored in favour of the likeliest one.
    const choice = named?.value ?? options[likeliest]?.value;
    return choice === undefined ? refusal : { type, name, choice, confidence, probabilities };
  }
  // The mean position weighted by probability: 0.2, 0.3 and 0.5 give 0 + 0.3 + 1 = 1.3. It is used
  // only when the service sends no score; the level comes from the likeliest position either way.
  const expected = probabilities.reduce(
    (sum, { probability }, place) => sum + probability * place,
    0,
  );
  const score = num(answer.score) ?? expected;
  return { type, name, score, level: Math.max(0, likeliest), confidence, probabilities };
}

/** By the option's value, or by the level's position. */
function probabilitiesByKey(told: unknown): ReadonlyMap<string, number | undefined> {
  // Keys are made strings in both forms, so a position sent as the number 0 matches "0".
  const entries = isRecord(told)
    ? Object.entries(told)
    : arr(told).map((item) => [String(rec(item).value), rec(item).probability] as const);
  return new Map(entries.map(([key, probability]) => [key, num(probability)]));
}
