/*
 * Checks the rules of the decide form without rendering it: which faults validation reports, what
 * ends up in the request, and that changing a question's type loses nothing. The helpers build a
 * form with a single question, and its text and instructions have spaces around them so that
 * trimming shows.
 */
import { expect, test } from "vitest";
import {
  type DecideForm,
  type DecideOption,
  decideRequest,
  newOption,
  newQuestion,
  validateDecideForm,
  withType,
} from "./decide-form.ts";

const option = (name: string, description = ""): DecideOption => ({
  ...newOption(),
  name,
  description,
});
/**
 * `levels(11)` is one more than a score allows, yet fine for a choice, and a yes/no question
 * ignores it.
 */
const levels = (count: number) => Array.from({ length: count }, (_, at) => option(`Level ${at}`));

const asking = (type: "yesno" | "choice" | "score", options: readonly DecideOption[] = []) => {
  const form: DecideForm = {
    text: " Please reply. ",
    questions: [{ ...newQuestion(), type, text: " What is it? ", options }],
  };
  return form;
};

// "Bill" and "Bill " count as the same name, so names are compared trimmed. The 201 letters are
// one over the limit.
test.each([
  ["choice", [option(""), option("")], "A choice needs at least two options."],
  [
    "choice",
    [option("Bill"), option("", "About money")],
    "Give every option with a description a name too.",
  ],
  ["choice", [option("Bill"), option("Bill ")], "Two options have the same name."],
  ["score", levels(11), "A score needs 2 to 10 levels."],
  ["score", [option("Low"), option("l".repeat(201))], "A level’s name is up to 200 characters."],
  ["yesno", levels(11), undefined],
  ["choice", levels(11), undefined],
] as const)("a %s with these options is told what is missing", (type, options, message) => {
  const errors = validateDecideForm(asking(type, options));
  // Errors are keyed by question; with just one question, the first value is its own.
  expect(Object.values(errors?.questions ?? {})[0]?.options).toBe(message);
});

test("blank rows and the rows of another type aren't sent, but come back with their type", () => {
  const form = asking("choice", [option(" Bill ", " money "), option(""), option("Letter")]);
  // The text goes out untrimmed, unlike the instructions and options, and the blank row is
  // dropped.
  expect(decideRequest(form, "text:a:b")).toEqual({
    state: " Please reply. ",
    questions: [
      {
        name: "q1",
        type: "choice",
        instructions: "What is it?",
        options: [{ value: "Bill", description: "money" }, { value: "Letter" }],
      },
    ],
    source: "text:a:b",
  });
  // Going to yes/no and back must restore every row, even the blank one.
  const questions = form.questions.map((question) => withType(question, "yesno"));
  expect(decideRequest({ ...form, questions }, undefined).questions[0]).not.toHaveProperty(
    "options",
  );
  expect(questions.map((question) => withType(question, "choice"))).toEqual(form.questions);
});
