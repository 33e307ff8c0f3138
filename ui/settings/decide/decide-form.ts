/*
 * Holds the state of a form that asks questions about one text, checks it, and builds the request
 * to send. The form is never changed in place: editors swap in new questions and options, each
 * found by a numeric key. Errors are filed under the question's key, so a message stays with its
 * question when others are removed. The checks written here run first, and only a form that passes
 * them is built into a request and parsed with the `DecideInput` schema.
 */
import {
  DECISION_MAX_LEVELS,
  DECISION_MAX_OPTIONS,
  DecideInput,
  type DecisionQuestionType,
} from "@velmora/protocol/decisions";
import { formatCount } from "../../kit/format-count.ts";

/** One option of a choice, or one level of a score. */
export interface DecideOption {
  readonly key: number;
  readonly name: string;
  readonly description: string;
  /** Its description's field is open. */
  readonly described: boolean;
}

export interface DecideQuestion {
  readonly key: number;
  readonly type: DecisionQuestionType;
  readonly text: string;
  /** Kept while the question is of a type without options. */
  readonly options: readonly DecideOption[];
}

export interface DecideForm {
  readonly text: string;
  readonly questions: readonly DecideQuestion[];
}

export interface DecideErrors {
  text?: string;
  questions: Record<number, { text?: string; options?: string }>;
  general?: string;
}

const longestText = 400_000;
const longestQuestion = 20_000;

/**
 * Options and questions draw from this one counter, so no two keys made by this module are equal,
 * even across forms. The first key is 1. Keys serve the form alone and are not part of the
 * request.
 */
let lastKey = 0;

export const newOption = (): DecideOption => ({
  key: ++lastKey,
  name: "",
  description: "",
  described: false,
});

export const newQuestion = (): DecideQuestion => ({
  key: ++lastKey,
  type: "yesno",
  text: "",
  options: [],
});

export const emptyDecideForm = (): DecideForm => ({ text: "", questions: [newQuestion()] });

/**
 * Options survive a change of type, so going from choice to yesno and back loses nothing. Two
 * blank rows are added only when a choice or score would start with none; spreading `false` adds
 * no property.
 */
export function withType(question: DecideQuestion, type: DecisionQuestionType): DecideQuestion {
  const needsOptions = type !== "yesno" && question.options.length === 0;
  return { ...question, type, ...(needsOptions && { options: [newOption(), newOption()] }) };
}

/**
 * The editor holds its row count against this, blank rows included, while `optionsError` counts
 * filled rows only.
 */
export const mostOptions = (type: DecisionQuestionType) =>
  type === "score" ? DECISION_MAX_LEVELS : DECISION_MAX_OPTIONS;

/** Blank rows are only room to write in. */
const filledOptions = ({ options }: DecideQuestion) =>
  options.filter(({ name, description }) => name.trim() || description.trim());

/**
 * Questions are named by position, `q1` for the first, whatever their keys. Blank rows are
 * dropped, and a description of only spaces is left out instead of being sent empty. The text goes
 * out as written; instructions, names and descriptions are trimmed.
 */
export function decideRequest(form: DecideForm, source: string | undefined): DecideInput {
  return {
    state: form.text,
    questions: form.questions.map((question, index) => ({
      name: `q${index + 1}`,
      type: question.type,
      instructions: question.text.trim(),
      ...(question.type !== "yesno" && {
        options: filledOptions(question).map(({ name, description }) => ({
          value: name.trim(),
          ...(description.trim() && { description: description.trim() }),
        })),
      }),
    })),
    ...(source && { source }),
  };
}

/** What keeps the form from being sent; null when nothing does. */
export function validateDecideForm(form: DecideForm): DecideErrors | null {
  const errors: DecideErrors = { questions: {} };
  const text = textError(form.text);
  if (text) errors.text = text;
  for (const question of form.questions) {
    const text = questionError(question.text.trim());
    const options = question.type === "yesno" ? undefined : optionsError(question);
    // Only a question with an error gets an entry, so counting the keys below tells whether one
    // failed.
    if (text || options) errors.questions[question.key] = { text, options };
  }
  if (errors.text || Object.keys(errors.questions).length > 0) return errors;

  // Parsed without a source, so the verdict covers the form's own fields. Its first issue becomes
  // the general message, as it is tied to no field.
  const checked = DecideInput.safeParse(decideRequest(form, undefined));
  if (checked.success) return null;
  const general = checked.error.issues[0]?.message ?? "Something in the questions is not right.";
  return { ...errors, general };
}

function textError(text: string): string | undefined {
  if (!text.trim()) return "Write or paste what to decide about.";
  // Measures the untrimmed text, since that is what is sent.
  if (text.length > longestText)
    return `That is too long: up to ${formatCount(longestText)} characters.`;
  return undefined;
}

function questionError(text: string): string | undefined {
  if (!text) return "Write the question.";
  if (text.length > longestQuestion)
    return `The question is too long: up to ${formatCount(longestQuestion)} characters.`;
  return undefined;
}

function optionsError(question: DecideQuestion): string | undefined {
  const isScore = question.type === "score";
  const options = filledOptions(question);
  const names = options.map(({ name }) => name.trim());
  // Rows blank in both fields are filtered out by now, so an empty name here means that the row
  // has a description.
  if (names.includes(""))
    return `Give every ${isScore ? "level" : "option"} with a description a name too.`;
  if (isScore && (names.length < 2 || names.length > DECISION_MAX_LEVELS))
    return "A score needs 2 to 10 levels.";
  if (names.length < 2) return "A choice needs at least two options.";
  if (names.length > DECISION_MAX_OPTIONS) return "A choice has up to 255 options.";
  // Names are compared trimmed but with their case: "High" and "High " clash, "High" and "high"
  // don't.
  if (new Set(names).size < names.length)
    return `Two ${isScore ? "levels" : "options"} have the same name.`;
  if (names.some((name) => name.length > 200))
    return `${isScore ? "A level’s" : "An option’s"} name is up to 200 characters.`;
  if (options.some(({ description }) => description.trim().length > 4000))
    return "A description is up to 4,000 characters.";
  return undefined;
}
