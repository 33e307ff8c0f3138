/*
 * Checks how collectText folds a stream of events into one text, when it rejects, and which effort
 * it asks for. Each test scripts the events through `answering`, which also records the requests,
 * so both the result and what was sent can be compared.
 */
import { expect, test } from "vitest";
import type { ChatRequest, StreamEvent } from "../../providers/model-adapter.ts";
import { madeModel } from "../chat/made-model.ts";
import { collectText } from "./collect-text.ts";

const signal = new AbortController().signal;
/**
 * The text ends in half of a surrogate pair, which has no valid encoding by itself; the first test
 * expects U+FFFD in its place.
 */
const question = { system: [], user: "Why?\ud83d", maxOutputTokens: 100, signal };

function answering(events: StreamEvent[], facts: Parameters<typeof madeModel>[1] = {}) {
  const requests: ChatRequest[] = [];
  const model = madeModel((request) => {
    requests.push(request);
    return events;
  }, facts);
  return { model, requests };
}

test("the reply's text is what stands at its end", async () => {
  const usage = { input: 1, output: 2 };
  const { model, requests } = answering([
    { type: "thinking", delta: "Hm" },
    { type: "text", delta: "Draft" },
    { type: "text_snapshot", text: " Because" },
    { type: "text", delta: "!\n" },
    { type: "usage", usage },
    { type: "finish", reason: "end" },
  ]);
  const used: unknown[] = [];
  const text = await collectText(model, { ...question, onUsage: (report) => used.push(report) });
  // The snapshot replaces "Draft" with " Because", and the next delta adds "!" and a line break.
  // The thinking doesn't count, and white space at both ends stays.
  expect(text).toBe(" Because!\n");
  expect(used).toEqual([usage]);
  expect(requests).toMatchObject([
    { messages: [{ role: "user", parts: [{ text: "Why?\ufffd" }] }] },
  ]);
});

test("a failed reply fails, whatever came before", async () => {
  const error = { code: "provider_error", message: "The model is gone." };
  const { model } = answering([
    { type: "text", delta: "Beca" },
    { type: "finish", reason: "error", error },
  ]);
  await expect(collectText(model, question)).rejects.toThrow("The model is gone.");
});

test("a reply that was cut off isn't taken for a whole one", async () => {
  const { model } = answering([
    { type: "text", delta: "Don't " },
    { type: "finish", reason: "aborted" },
  ]);
  // The finish event carries no error, so the stream alone looks complete; the rejection has to
  // come from the signal's own reason.
  const tooLate = AbortSignal.abort(new Error("That took too long."));
  const reply = collectText(model, { ...question, signal: tooLate });
  await expect(reply).rejects.toThrow("That took too long.");
});

test("models think as little about it as they can", async () => {
  const efforts = await Promise.all(
    [
      { capabilities: { reasoning: "effort" as const }, effortLevels: ["medium", "high"] },
      { capabilities: { reasoning: "effort" as const }, type: "anthropic" },
      { capabilities: { reasoning: "budget" as const } },
    ].map(async (facts) => {
      const { model, requests } = answering([{ type: "finish", reason: "end" }], facts);
      await collectText(model, question);
      return requests[0]?.effort;
    }),
  );
  // A model with effort levels gets the first one listed, here medium out of medium and high; the
  // anthropic adapter type and the budget model get null.
  expect(efforts).toEqual(["medium", null, null]);
});
