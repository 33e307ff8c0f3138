/*
 * Checks the limits on decision questions, requests and service settings through their schemas,
 * without asking a model. Question cases compare the exact messages, so the wording and the order
 * of the checks both matter. Service cases go through the saved form and the draft, which share
 * most rules but trim differently.
 */
import { expect, test } from "vitest";
import {
  DecideInput,
  DecisionQuestion,
  DecisionServiceConfig,
  DecisionServiceDraft,
} from "./decisions.ts";

const question = { name: "q", type: "yesno", instructions: "Is it?" };
/**
 * Values are "0", "1" and so on, so they never repeat and only the count is tested.
 */
const options = (count: number) => Array.from({ length: count }, (_, i) => ({ value: `${i}` }));

const nameMessage = 'A question name is up to 100 letters, digits, ".", "_" or "-".';
const choiceMessage = "A choice needs at least two options.";
const scoreMessage = "A score needs 2 to 10 levels.";
const yesnoMessage = "A yes-or-no question has no options.";
const sameMessage = "Two options have the same name.";

// Each row overrides fields of a valid yes-or-no question. " a " is trimmed before the comparison
// and so repeats "a". An empty list counts as no options, and the last row breaks two rules,
// reported in the order they are checked.
test.each([
  [{ name: "x".repeat(100) }, []],
  [{ name: "x".repeat(101) }, [nameMessage]],
  [{ name: "a b" }, [nameMessage]],
  [{ type: "choice", options: options(255), yes: "y" }, []],
  [{ type: "choice" }, [choiceMessage]],
  [{ type: "choice", options: options(1) }, [choiceMessage]],
  [{ type: "choice", options: [{ value: "a" }, { value: " a " }] }, [sameMessage]],
  [{ type: "score", options: options(10) }, []],
  [{ type: "score", options: options(1) }, [scoreMessage]],
  [{ type: "score", options: options(11) }, [scoreMessage]],
  [{ yes: "it is", no: "it isn't", options: [] }, []],
  [{ options: [{ value: "a" }, { value: "a" }] }, [yesnoMessage, sameMessage]],
])("a question with %j", (fields, expected) => {
  const { error } = DecisionQuestion.safeParse({ ...question, ...fields });
  expect(error?.issues.map((issue) => issue.message) ?? []).toEqual(expected);
});

test("a request has 1 to 64 questions with names of their own", () => {
  const questions = (count: number) =>
    options(count).map(({ value }) => ({ ...question, name: value }));
  const accepts = (count: number) =>
    DecideInput.safeParse({ state: [], questions: questions(count) }).success;
  expect([0, 1, 64, 65].map(accepts)).toEqual([false, true, true, false]);

  const twice = DecideInput.safeParse({ state: {}, questions: [question, question] });
  expect(twice.error?.issues).toMatchObject([
    { path: ["questions"], message: "Two questions have the same name." },
  ]);
});

test("only a text's length is limited in what a decision is about", () => {
  const accepts = (state: unknown) =>
    DecideInput.safeParse({ state, questions: [question] }).success;
  const text = "x".repeat(400_000);
  // The 400,000 limit applies to a bare string only: the same text one character longer passes
  // inside an object or array. A number fits none of the three forms.
  expect([text, `${text}x`, { text: `${text}x` }, [`${text}x`], 5].map(accepts)).toEqual([
    true,
    false,
    true,
    true,
    false,
  ]);
});

test("services that only make decisions", () => {
  const service = { id: "a", name: " Jev ", baseUrl: "https://decide.test" };
  expect(DecisionServiceConfig.parse(service)).toEqual({
    ...service,
    name: "Jev",
    type: "systemone",
    enabled: true,
  });
  // An id has at most 63 characters, one to start and up to 62 more, so 64 fail. The blank name is
  // empty once trimmed.
  for (const wrong of [
    { id: "-a" },
    { id: "A" },
    { id: "x".repeat(64) },
    { name: "  " },
    { baseUrl: "decide.test" },
    { models: Array(51).fill("m") },
  ]) {
    expect(DecisionServiceConfig.safeParse({ ...service, ...wrong }).success).toBe(false);
    expect(DecisionServiceDraft.safeParse({ ...service, ...wrong }).success).toBe(false);
  }
  // A draft trims the address before checking it, and each model name too.
  const draft = { name: "Jev", baseUrl: " https://decide.test ", models: [" m "] };
  expect(DecisionServiceDraft.parse(draft)).toMatchObject({
    baseUrl: "https://decide.test",
    models: ["m"],
  });
});
