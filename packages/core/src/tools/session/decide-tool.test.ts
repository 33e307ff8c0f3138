/*
 * Tests the Decide tool from its input to the text that the model reads, with a fake decision
 * model in place of a real one. The judged text steers the fake: "broken" makes it throw, "odd"
 * makes it refuse the questions, and other texts get fixed answers. It records its inputs in
 * `asked`, which the tests share, so a test has to look at the latest entry.
 */
import type { DecideInput, DecideResult, DecisionAnswer } from "@velmora/protocol/decisions";
import { expect, test } from "vitest";
import { trialCall } from "../trial-call.ts";
import { createDecideTool } from "./decide-tool.ts";

const answerTo = ({
  name,
  type,
  options = [],
}: DecideInput["questions"][number]): DecisionAnswer => {
  // Probabilities follow the position: two options get 0 and 0.1, shown as 0% and 10%. They
  // needn't add up to 1.
  const probabilities = options.map(({ value }, index) => ({ value, probability: index * 0.1 }));
  // The last option is the one picked, so `size` comes out as level 1, "big".
  const level = options.length - 1;
  switch (type) {
    case "yesno":
      return { type, name, probability: 0.3 };
    case "choice":
      return { type, name, choice: options[level]?.value ?? "", confidence: null, probabilities };
    case "score":
      return { type, name, score: 1.25, level, confidence: 0.8, probabilities };
  }
};

const result = (answers: DecisionAnswer[]): DecideResult => ({
  answers,
  source: { id: "text:a:b", label: "Tiny", provider: "Ollama", local: true },
  model: "b",
  ms: 90,
  usage: { inputTokens: 1, outputTokens: 1 },
});

const asked: DecideInput[] = [];
const tool = createDecideTool({
  decide: async (input) => {
    asked.push(input);
    if (input.state === "broken") throw new Error("It is away.");
    if (input.state === "odd") {
      return result(input.questions.map(({ name }) => ({ type: "refusal", name })));
    }
    return result(input.questions.map(answerTo));
  },
});
/**
 * Keeps the text and drops the error flag, which is why the refusals at the end call `trialCall`
 * themselves.
 */
const decide = async (input: object) => (await trialCall([tool], "Decide", input)).text;

const urgent = { type: "yesno", question: "Is it urgent?" };
/**
 * The second option begins with its colon, so there is no value before it and the whole text has
 * to survive as the value.
 */
const kind = {
  name: "kind",
  type: "choice",
  question: "What is it?",
  options: ["bug: something that worked and broke", ": odd"],
};
const size = { name: "size", type: "score", question: "How big?", options: ["small", "big"] };

test("one text is judged with all that is known of the answers", async () => {
  expect(await decide({ items: [], text: "x", questions: [urgent, kind, size] })).toBe(
    `q1 (Is it urgent?): yes 30%
kind (What is it?): : odd
  bug: 0%
  : odd: 10%
size (How big?): level 1, expected 1.25, confidence 80%
  small: 0%
  big: 10%

Decided by Tiny (Ollama) in 90 ms.`,
  );
  expect(asked.at(-1)?.questions[1]?.options).toEqual([
    { value: "bug", description: "something that worked and broke" },
    { value: ": odd" },
  ]);
});

test("many texts are told in a line each, and one that fails doesn't stop the others", async () => {
  // Once the whitespace is collapsed this has 19 × 5 + 4 = 99 characters. The excerpt keeps 79 of
  // them, 15 × 5 + 4, and adds the ellipsis.
  const long = `${"word ".repeat(19)}\n end.`;
  // A refusal still counts as decided, so only "broken" fails: 2 of 3. The yes probability of 0.3
  // is told as "no 70%".
  expect(await decide({ items: [long, "broken", "odd"], questions: [urgent, kind, size] })).toBe(
    `2 of 3 decided by Tiny (Ollama), 1 failed.
q1: no 1, no answer 1
kind: : odd 1, no answer 1

1. ${"word ".repeat(15)}word…
   q1: no 70% · kind: : odd 10% · size: big (1 of 0-1, 1.3)
2. broken
   failed: It is away.
3. odd
   q1: no answer · kind: no answer · size: no answer`,
  );
});

// The third case has eleven levels, one too many. In the fourth, the given name `q1` clashes with
// the one that the unnamed first question gets.
test.each<[object, string]>([
  [{ questions: [urgent] }, "Give the texts to judge as `items`, or one as `text`."],
  [
    { text: "x", questions: [{ type: "choice", question: "Which?" }] },
    "A choice needs at least two options.",
  ],
  [
    { text: "x", questions: [{ ...size, options: Array.from("abcdefghijk") }] },
    "A score needs 2 to 10 levels.",
  ],
  [
    { text: "x", questions: [urgent, { ...urgent, name: "q1" }] },
    "Two questions have the same name.",
  ],
  [{ text: "broken", questions: [urgent] }, "The decision model failed: It is away."],
])("%j is refused", async (input, refusal) => {
  expect(await trialCall([tool], "Decide", input)).toMatchObject({ isError: true, text: refusal });
});
