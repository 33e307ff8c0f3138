/*
 * Turns the answers of a decision model into the lines that the calling model reads. `full` gives
 * the long form for a single text, while `tally` and `itemLines` make the summary and the list for
 * many. Answers are matched to their questions by name, so names have to be unique within a call.
 * `isYes` and `percent` are shared by the forms, which keeps their verdicts and rounding alike.
 */
import type { DecideResult, DecisionAnswer, DecisionQuestion } from "@velmora/protocol/decisions";
import { cutText } from "../../cut-text.ts";
import type { Decided } from "./decide-tool.ts";

/** What models read of a decision model's answers. */

const EXCERPT_CHARS = 80;

/** An answer for a list of many texts. */
function brief(answer: DecisionAnswer, questions: readonly DecisionQuestion[]): string {
  const { name } = answer;
  switch (answer.type) {
    case "refusal":
      return `${name}: no answer`;
    case "yesno":
      // `probability` is that of yes, but the line tells how likely the stated answer is: 0.3
      // becomes "no 70%".
      return `${name}: ${isYes(answer) ? "yes" : "no"} ${percent(Math.max(answer.probability, 1 - answer.probability))}`;
    case "choice": {
      const { choice, probabilities } = answer;
      // A choice that isn't among the probabilities is shown with 0%.
      const chosen = probabilities.find(({ value }) => value === choice);
      return `${name}: ${choice} ${percent(chosen?.probability ?? 0)}`;
    }
    case "score": {
      const { level, score, probabilities } = answer;
      const levels = questions.find((question) => question.name === name)?.options;
      // Levels count from 0, so two options give "0-1". Without the question's options, the number
      // of probabilities sets the top level.
      const highest = (levels ?? probabilities).length - 1;
      // `level` is an index into the options, lowest first. The bare number stands in when there
      // is no option at that place.
      const value = levels?.[level]?.value ?? level;
      return `${name}: ${value} (${level} of 0-${highest}, ${score.toFixed(1)})`;
    }
  }
}

/** An answer with all that is known of it. */
export function full(answer: DecisionAnswer, questions: readonly DecisionQuestion[]): string {
  const { name } = answer;
  const question = questions.find((asked) => asked.name === name)?.instructions;
  switch (answer.type) {
    case "refusal":
      return `${name}: the decision model didn’t answer this one.`;
    case "yesno":
      return `${name} (${question}): yes ${percent(answer.probability)}`;
    case "choice":
      return withOptions(`${name} (${question}): ${answer.choice}`, answer);
    case "score": {
      const { level, score } = answer;
      const said = `${name} (${question}): level ${level}, expected ${score.toFixed(2)}`;
      return withOptions(said, answer);
    }
  }
}

/** For each question but scores, how often each answer was given. */
export function tally(
  questions: readonly DecisionQuestion[],
  results: readonly DecideResult[],
): string[] {
  return questions
    .filter(({ type }) => type !== "score")
    .map(({ name }) => {
      // Covers texts with a result only. Failed ones aren't counted here, while refusals are, as
      // "no answer".
      const given = results.flatMap(({ answers }) =>
        answers.filter((answer) => answer.name === name),
      );
      // A Map keeps the order of insertion, so answers are listed as they first came up, not by
      // how often they were given.
      const counts = new Map<string, number>();
      for (const answer of given) {
        const said = sayOf(answer);
        counts.set(said, (counts.get(said) ?? 0) + 1);
      }
      return `${name}: ${[...counts].map(([said, count]) => `${said} ${count}`).join(", ")}`;
    });
}

/** Two lines for each text: how it begins, and what was decided. */
export const itemLines = (
  questions: readonly DecisionQuestion[],
  decided: readonly Decided[],
): string[] =>
  decided.flatMap(({ item, result, error }, index) => {
    // Undefined for a failed text, which makes the `??` below write the error instead.
    const said = result?.answers.map((answer) => brief(answer, questions)).join(" · ");
    return [`${index + 1}. ${excerpt(item)}`, `   ${said ?? `failed: ${error}`}`];
  });

function excerpt(item: string): string {
  // Line breaks in the text would split its entry in the list, so each run of whitespace becomes
  // one space.
  const text = item.replace(/\s+/g, " ").trim();
  // Cuts to 79 to leave room for the ellipsis, which makes 80 at most. A text of exactly 80
  // characters stays whole.
  return text.length > EXCERPT_CHARS ? `${cutText(text, EXCERPT_CHARS - 1)}…` : text;
}

/**
 * A score would fall through to "no answer" too; `tally` filters score questions out before it
 * comes here.
 */
function sayOf(answer: DecisionAnswer): string {
  if (answer.type === "choice") return answer.choice;
  if (answer.type === "yesno") return isYes(answer) ? "yes" : "no";
  return "no answer";
}

/**
 * Exactly 0.5 counts as yes.
 */
const isYes = ({ probability }: { readonly probability: number }) => probability >= 0.5;

const percent = (probability: number) => `${Math.round(probability * 100)}%`;

function withOptions(
  said: string,
  { confidence, probabilities }: Extract<DecisionAnswer, { type: "choice" | "score" }>,
): string {
  // Null means that the model gave no confidence, and the part is left out. A confidence of 0 is
  // still shown, as 0%.
  const sure = confidence === null ? "" : `, confidence ${percent(confidence)}`;
  const options = probabilities.map(
    ({ value, probability }) => `  ${value}: ${percent(probability)}`,
  );
  return [`${said}${sure}`, ...options].join("\n");
}
