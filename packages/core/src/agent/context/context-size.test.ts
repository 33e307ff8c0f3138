/*
 * Pins down the arithmetic of context sizes: learned characters per token, the shares of a window,
 * the counted size of a request and the ways a history is shrunk. Most expected values can be
 * worked out by hand, because the helpers build messages of an exact length. The numbers fit 12
 * characters for each message on top of its content, so a text of 88 counts as 100.
 */
import type { Message, Part } from "@velmora/protocol/messages";
import { expect, test } from "vitest";
import { personSays } from "../turn/scripted-turn.ts";
import { Calibration } from "./calibration.ts";
import { compactThreshold, outputReserve, roomBudgets } from "./context-room.ts";
import { contextUsage, requestChars, requestSize } from "./context-size.ts";
import { capToolResults, STUB, stubOldResults, tailStart } from "./shrink-history.ts";

/**
 * Each message made gets a later `createdAt` than the one before, so the order of creation
 * matters, not just the place in a list.
 */
let time = 0;
const message = (role: Message["role"], part: Part, more: Partial<Message> = {}): Message => ({
  ...personSays("session", ""),
  role,
  parts: [part],
  createdAt: ++time,
  ...more,
});
const text = (length: number): Part => ({ type: "text", text: "x".repeat(length) });
const result = (length: number): Part => ({
  type: "tool_result",
  callId: "1",
  content: [{ type: "text", text: "r".repeat(length) }],
});

// 99 tokens are too few to learn from, and 600 / 100 = 6 is above the limit of 5, so the default
// of 4 stands. The first believable count is taken as it is, 3; the next, 2, is blended in: 0.7 ×
// 3 + 0.3 × 2 = 2.7.
test("a model's characters per token are learned from believable counts only", () => {
  const calibration = new Calibration();
  expect(calibration.observe("m", 300, 99)).toBe(false);
  expect(calibration.observe("m", 600, 100)).toBe(false);
  expect(calibration.charsPerToken("m")).toBe(4);
  calibration.observe("m", 300, 100);
  expect(calibration.observe("m", 200, 100)).toBe(true);
  expect(calibration.charsPerToken("m")).toBeCloseTo(2.7);
});

test("the shares of a window", () => {
  expect(outputReserve(200_000, 128_000)).toBe(20_000);
  // 85% of the window, 170,000, is below the 180,000 that the reserve leaves. In the small window
  // it is the other way round: 6,963 is above 8,192 − 2,048 = 6,144.
  expect(compactThreshold(200_000, 0.85, 20_000)).toBe(170_000);
  expect(outputReserve(8_192, 4_096)).toBe(2_048);
  expect(compactThreshold(8_192, 0.85, 2_048)).toBe(6_144);
  // A negative room falls back to the least shares, 500 × 4 characters for results; a large one
  // stops at the most, 25,000 × 4.
  expect(roomBudgets(-5)).toEqual({ resultChars: 2_000, tailChars: 0, summaryTokens: 256 });
  expect(roomBudgets(200_000)).toEqual({
    resultChars: 100_000,
    tailChars: 80_000,
    summaryTokens: 8_000,
  });
});

test("a request is counted by category, an image as much as a page of text", () => {
  const image = { type: "image" as const, mime: "image/png", blob: "b" };
  const tool = { name: "mcp__a__b", description: "", inputSchema: {} };
  const size = requestSize(
    [{ text: "1234" }, { text: "<available_skills>" }],
    [tool, { ...tool, name: "Read" }],
    [
      message("assistant", { type: "thinking", text: "secret", redacted: true }),
      message("tool", { type: "tool_result", callId: "1", content: [image] }),
      message("assistant", { type: "tool_call", id: "1", name: "Read", input: { a: 1 } }),
    ],
  );
  // Redacted thinking adds nothing to its message's 12, the image adds 6,000, and the call adds 11
  // for "Read" and its input as JSON.
  expect(size).toEqual({
    fixed: { systemPrompt: 4, skills: 18, mcpTools: 54, systemTools: 49 },
    messages: [12, 6_012, 23],
  });
  expect(requestChars(size)).toBe(4 + 18 + 54 + 49 + 12 + 6_012 + 23);
});

test("the provider's count of the last reply anchors the estimate when it can be true", () => {
  const usage = { input: 50, cacheRead: 450, output: 100 };
  const reply = message("assistant", text(400), { model: "m", usage });
  const messages = [message("user", text(1_988)), reply, message("user", text(388))];
  const measure = (list: Message[], more: { model?: string; exact?: number } = {}) => {
    const size = requestSize([{ text: "x".repeat(80) }], [], list);
    const options = { model: "m", charsPerToken: 4, limit: 10_000, threshold: 8_000, ...more };
    return contextUsage(size, list, options);
  };

  const anchored = measure(messages);
  // Input and cached input make 500, the reply 100, and the 400 characters after it another 100.
  // The count is believable, as 2,080 characters came before the reply: 4.16 for each token.
  expect(anchored.used).toBe(500 + 100 + 100);
  expect(anchored.categories).toMatchObject({ systemPrompt: 20, messages: 680 });
  const counted = Math.ceil((80 + 2_000 + 412 + 400) / 4);
  expect(measure(messages, { model: "another" }).used).toBe(counted);
  // An input of 50 tokens can't be true for 2,080 characters, so the estimate goes back to plain
  // characters, 2,892 / 4 = 723.
  const tooSmall = { ...reply, usage: { input: 50, output: 1 } };
  expect(measure(messages.with(1, tooSmall)).used).toBe(counted);
  // A reply that is older than the summary before it was counted with what the summary replaced.
  const summary = message("user", text(1_988), { kind: "compaction_summary" });
  // The summary was created last, so it is newer than the reply although it stands before it.
  expect(measure(messages.with(0, summary)).used).toBe(counted);
  // The system prompt alone comes to 20, more than the exact 7, so `used` stays at 20 and the
  // messages don't go below zero.
  expect(measure(messages, { exact: 7 })).toMatchObject({ used: 20, categories: { messages: 0 } });
});

test("results are cut or left out without touching what is stored", () => {
  const image = { type: "image" as const, mime: "image/png", blob: "b" };
  const shot = message("tool", { type: "tool_result", callId: "1", content: [image] });
  const messages = [message("tool", result(20_000)), message("user", text(20_000)), shot];
  const stored = structuredClone(messages);
  const [cut, ...others] = capToolResults(messages, 1_000);
  const [part] = cut?.parts ?? [];
  const shown =
    part?.type === "tool_result" && part.content[0]?.type === "text" ? part.content[0].text : "";
  // The margin above 1,000 is for the notice that replaces the cut middle.
  expect(shown.length).toBeLessThan(1_300);
  expect(shown).toContain("[… 19,000 characters cut here");
  expect(others).toEqual(messages.slice(1));
  expect(messages).toEqual(stored);
});

test("the oldest results go first, and only those that free something", () => {
  const messages = [2_000, 10, 2_000, 2_000].map((length) => message("tool", result(length)));
  const stubbed = (charsToFree: number) =>
    stubOldResults(messages, charsToFree).map((each) => JSON.stringify(each).includes(STUB));
  expect(stubbed(0)).toEqual([false, false, false, false]);
  expect(stubbed(1_000)).toEqual([true, false, false, false]);
  // Even an unreachable target spares the 10-character result, and the newest one as well.
  expect(stubbed(1_000_000)).toEqual([true, false, true, false]);
});

test("a tail starts with neither a result nor a summary", () => {
  const messages = [
    message("user", text(88), { kind: "compaction_summary" }),
    message("user", text(88)),
    message("assistant", text(88)),
    message("tool", result(88)),
    message("assistant", text(88)),
  ];
  const starts = [99, 100, 200, 300, 500].map((budget) => tailStart(messages, budget));
  // Nothing fits in 99, so the start is the list's length, an empty tail. 200 would reach the
  // result at index 3 and moves on to 4; 500 holds everything but skips the summary.
  expect(starts).toEqual([5, 4, 4, 2, 1]);
  expect(tailStart(messages, 0, 1)).toBe(4);
  // Two messages would again begin at the result, so the start moves on to 4.
  expect(tailStart(messages, 0, 2)).toBe(4);
});
