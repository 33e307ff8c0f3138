/*
 * Builds the address and the body of a decision request in one of two dialects. `requestBody`
 * chooses the dialect, and each has a function that translates the same `DecisionQuestion` into
 * its own form. One keys the questions by name in an object, the other sends a list in which each
 * question carries its name.
 */
import type {
  DecisionQuestion,
  DecisionServiceType,
  DecisionState,
} from "@velmora/protocol/decisions";
import type { DecisionTarget } from "./decision-target.ts";

const PATHS: Readonly<Record<DecisionServiceType, string>> = {
  systemone: "/v1/systemone",
  "openai-decisions": "/v1/decisions",
};

/**
 * The root is put in front as it is, so it must come without a slash at its end.
 */
export const endpointOf = (root: string, dialect: DecisionServiceType) => root + PATHS[dialect];

export function requestBody(
  { model, ollama }: Pick<DecisionTarget, "model" | "ollama">,
  dialect: DecisionServiceType,
  state: DecisionState,
  questions: readonly DecisionQuestion[],
): object {
  if (dialect === "openai-decisions") return openAiBody(model, state, questions);
  // Spreading a false or undefined `ollama` adds nothing, so the field is then absent.
  return { ...systemOneBody(model, state, questions), ...(ollama && { keep_alive: "30m" }) };
}

function systemOneBody(
  model: string,
  state: DecisionState,
  questions: readonly DecisionQuestion[],
): object {
  // Names become keys here, so they must differ: of two questions with the same name only the last
  // is sent.
  const asked = questions.map((question) => [question.name, systemOneQuestion(question)]);
  return { model, state, questions: Object.fromEntries(asked) };
}

function systemOneQuestion({ type, instructions, options = [], yes, no }: DecisionQuestion) {
  switch (type) {
    case "yesno": {
      const hasMeaning = yes !== undefined || no !== undefined;
      // A side without a meaning is sent as null, because JSON would leave out undefined. With
      // neither side given, there are no criteria at all.
      const criteria = { true: yes ?? null, false: no ?? null };
      return { type: "noul", instructions, ...(hasMeaning && { criteria }) };
    }
    case "choice": {
      // Null keeps an option without a description in the JSON; undefined would drop its key.
      const criteria = options.map(({ value, description = null }) => [value, description]);
      return { type, instructions, criteria: Object.fromEntries(criteria) };
    }
    case "score": {
      // A list keeps the levels in their order: "3" with the description "good" becomes "3: good".
      const criteria = options.map(({ value, description }) =>
        description === undefined ? value : `${value}: ${description}`,
      );
      return { type, instructions, criteria };
    }
  }
}

function openAiBody(
  model: string,
  state: DecisionState,
  questions: readonly DecisionQuestion[],
): object {
  const input = typeof state === "string" ? state : JSON.stringify(state);
  return { model, input, questions: questions.map(openAiQuestion) };
}

function openAiQuestion({ type, name, instructions, options = [], yes, no }: DecisionQuestion) {
  switch (type) {
    case "yesno": {
      const lines = [instructions];
      // With only `yes` given, the instructions get one more line and nothing is said about no.
      if (yes !== undefined) lines.push(`Yes means: ${yes}`);
      if (no !== undefined) lines.push(`No means: ${no}`);
      return { type: "predicate", name, instructions: lines.join("\n") };
    }
    case "choice":
      return { type, name, instructions, choices: options };
    case "score": {
      const levels = options.map(({ value, ...meaning }) => ({ label: value, ...meaning }));
      return { type, name, instructions, levels };
    }
  }
}
