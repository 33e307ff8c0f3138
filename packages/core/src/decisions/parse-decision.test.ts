/*
 * Checks that replies in both formats are read into the same answers, and that replies with errors
 * are sorted into the right kind of failure. The parseDecision tests share three questions, one of
 * each type; the readReply table goes through pairs of status and body.
 */
import type { DecisionQuestion } from "@velmora/protocol/decisions";
import { expect, test } from "vitest";
import { parseDecision } from "./parse-decision.ts";
import { readReply } from "./read-reply.ts";

/**
 * The type doubles as the name, so the answers below can be keyed by it.
 */
const question = (type: DecisionQuestion["type"], ...options: string[]): DecisionQuestion => ({
  ...{ name: type, type, instructions: "?" },
  ...(options.length > 0 && { options: options.map((value) => ({ value })) }),
});
const questions = [
  question("yesno"),
  question("choice", "a", "b"),
  question("score", "low", "middle", "high"),
];

test("both formats give the same answers, in the order of the questions", () => {
  // The keys and the options stand in another order than in the questions, which the result must
  // not show. The 1.4 is out of range and has to come back as 1.
  const systemOne = {
    choice: { type: "choice", probabilities: { b: 0.8, a: 0.2 } },
    score: { type: "score", probabilities: { 0: 0.2, 1: 0.3, 2: 0.5 } },
    yesno: { type: "noul", noul: 1.4 },
  };
  const list = (...probabilities: [value: unknown, probability: number][]) =>
    probabilities.map(([value, probability]) => ({ value, probability }));
  // These answers have no names, so each belongs to the question at its position.
  const openAi = [
    { probability: 1.4 },
    { type: "choice", probabilities: list(["b", 0.8], ["a", 0.2]) },
    { type: "score", probabilities: list([0, 0.2], [1, 0.3], [2, 0.5]) },
  ];
  // Expected in the order of the options, "a" first, though both replies begin with "b".
  const probabilities = list(["a", 0.2], ["b", 0.8]);
  const levels = list(["low", 0.2], ["middle", 0.3], ["high", 0.5]);
  const answers = [
    { type: "yesno", name: "yesno", probability: 1 },
    { type: "choice", name: "choice", choice: "b", confidence: null, probabilities },
    {
      ...{ type: "score", name: "score", score: expect.closeTo(1.3), level: 2 },
      ...{ confidence: null, probabilities: levels },
    },
  ];
  expect(parseDecision({ answers: systemOne }, questions, "systemone").answers).toEqual(answers);
  expect(parseDecision({ answers: openAi }, questions, "openai-decisions").answers).toEqual(
    answers,
  );
});

test("what isn't an answer to its question is a refusal, and the others stand", () => {
  // "high" isn't a number and the empty score has no type, so both are refused. The choice stands
  // without any probabilities.
  const answers = { yesno: { noul: "high" }, choice: { type: "choice", choice: "a" }, score: {} };
  const read = parseDecision({ answers }, questions, "systemone").answers;
  expect(read.map(({ type }) => type)).toEqual(["refusal", "choice", "refusal"]);
  expect(() => parseDecision({ answers: "a" }, questions, "systemone")).toThrow("has no answers");
});

/**
 * One of the replies repeats this key, and the message made from it must show "***" instead.
 */
const key = "sk-very-secret";

// The status alone doesn't settle the result: a 200 can hold an error that means "unknown", and a
// 400 can mean "unloaded".
test.each([
  [404, undefined, "unknown"],
  [404, { error: { message: "model x not found" } }, "unknown"],
  [
    404,
    { error: "model x does not exist" },
    "P answered 404: model x does not exist Is x still there?",
  ],
  [405, {}, "unknown"],
  [200, { error: "Unexpected endpoint or method." }, "unknown"],
  [400, { detail: "No decision model is loaded" }, "unloaded"],
  [200, {}, "P answered 200 without answers."],
  [500, undefined, "P answered 500."],
  [401, { message: `No key ${key}.` }, "P answered 401: No key ***. Check its key in Settings."],
  [200, { answers: {} }, "answer"],
])("a reply of status %i with %o", (status, body, expected) => {
  const target = { source: { id: "", label: "x", provider: "P", local: true }, model: "x" };
  // A row without a body stands for a server that sends a page and not JSON.
  const text = body === undefined ? "<html>" : JSON.stringify(body);
  const reply = readReply({ status, text }, target, { apiKey: key, headers: {} });
  // Failures are compared by their message, the other results by their type.
  expect(reply.type === "failed" ? reply.message : reply.type).toBe(expected);
});
