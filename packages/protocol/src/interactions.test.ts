/*
 * Checks how answers to a permission request, a question or a form are told apart, and which
 * limits they and the questions have. An answer carries no field naming its kind, so the shape
 * decides, and keys foreign to the chosen kind are dropped.
 */
import { expect, test } from "vitest";
import { InteractionAnswer, PermissionAnswer, Question } from "./interactions.ts";

test.each([
  [{ behavior: "allow", answers: {}, action: "accept" }, { behavior: "allow" }],
  [{ answers: { "Which one?": "" }, action: "accept" }, { answers: { "Which one?": "" } }],
  [
    { action: "accept", content: { name: "Ann", age: 3, ok: true, tags: ["a"] } },
    { action: "accept", content: { name: "Ann", age: 3, ok: true, tags: ["a"] } },
  ],
])("an answer is of the first kind that fits, case %#", (sent, read) => {
  expect(InteractionAnswer.parse(sent)).toStrictEqual(read);
});

test("answers have limits", () => {
  // One more than allowed; `slice(1)` below leaves the 20 that pass.
  const grants = Array.from({ length: 21 }, () => ({ id: "app", tier: "full" }));
  for (const answer of [
    { behavior: "deny", message: "x".repeat(2001) },
    { behavior: "allow", mode: "plan" },
    { behavior: "allow", computer: { always: true, grants } },
    { answers: { a: "x".repeat(4001) } },
  ]) {
    // Parsed with the union, so a value over one kind's limit must not slip through as another
    // kind.
    expect(InteractionAnswer.safeParse(answer).success).toBe(false);
  }
  const twenty = { behavior: "allow", computer: { always: true, grants: grants.slice(1) } };
  expect(PermissionAnswer.parse(twenty)).toStrictEqual(twenty);
});

test("a question has a short label and a choice", () => {
  const option = { label: "Yes", description: "" };
  const question = {
    question: "Go on?",
    header: "Go",
    options: [option, option],
    multiSelect: false,
  };
  expect(Question.parse(question)).toStrictEqual(question);
  // Two options are the minimum, and they may even be equal, as above.
  expect(Question.safeParse({ ...question, options: [option] }).success).toBe(false);
  expect(Question.safeParse({ ...question, header: "x".repeat(25) }).success).toBe(false);
});
