/*
 * Runs prepareRequest on scripted conversations and checks what a request finally carries after
 * notes, stubbing, compaction or cutting. Within a test the same mutable `request` goes from call
 * to call, so an earlier preparation decides whether the next one counts as the middle of a reply.
 * Lengths go in as tokens through `tokens` and come back as characters through `short`, four times
 * as many.
 */
import type { Message } from "@velmora/protocol/messages";
import { expect, test } from "vitest";
import { call, result } from "../../sessions/made-message.ts";
import { outline } from "../turn/scripted-turn.ts";
import { scriptedRequests } from "./scripted-requests.ts";

/**
 * Has to match what stubOldResults puts in place of a result character for character, since whole
 * outlines are compared below.
 */
const STUB = "[Output left out to fit the context window. Run the tool again if you need it.]";
/** So many tokens, at four characters each. */
const tokens = (count: number) => "x".repeat(4 * count);

/** Each message in a few words, long texts by how many characters they have. */
const short = (messages: readonly Message[]) =>
  messages.map((message) => outline(message).replace(/x{9,}/g, (text) => `${text.length}`));

type Scripted = Awaited<ReturnType<typeof scriptedRequests>>;

async function steps({ add }: Scripted, ...lengths: number[]): Promise<void> {
  for (const [index, length] of lengths.entries()) {
    await add("assistant", [call(`${index}`)]);
    await add("tool", [result(`${index}`, tokens(length))]);
  }
}

test("what waits for the session is part of the very next request", async () => {
  const told: string[] = [];
  const scripted = await scriptedRequests({
    tools: ["artifact"],
    deps: {
      deliverNotices: async () => void told.push("notices"),
      takeOutbox: async () => void told.push("outbox"),
    },
  });
  const { sessionId, artifacts, prepareRequest, request, add, events } = scripted;
  await add("user", "Hi");
  const page = { sessionId, identifier: "a", type: "html", title: "Quiz", language: null } as const;
  const { id } = await artifacts.create({ ...page, content: "", messageId: null });
  artifacts.setState(id, sessionId, 1, '{"picked":2}');
  // No artifact has this id, so its state is marked as seen and skipped without a note. Two
  // messages remain: the greeting and the note on the quiz.
  artifacts.setState("gone", sessionId, 1, "{}");

  const { messages } = await prepareRequest(request);
  expect(told).toEqual(["notices", "outbox"]);
  expect(messages).toHaveLength(2);
  expect(short(messages)[1]).toMatch(/the artifact "Quiz" \(.*\n\{"picked":2\}/);
  expect((await prepareRequest(request)).messages).toHaveLength(2);
  expect(events.filter(({ type }) => type === "context")).toHaveLength(2);
});

test("a first request over the threshold is compacted", async () => {
  const scripted = await scriptedRequests();
  await scripted.add("user", "Look");
  // The results take about 11,600 tokens. No request was prepared before, so stubbing isn't tried
  // first and the summary comes at once.
  await steps(scripted, 2_900, 2_900, 2_900, 2_900);
  await scripted.add("assistant", "Found.");
  await scripted.add("user", "Go on");
  const { messages } = await scripted.prepareRequest(scripted.request);
  expect(short(messages)[0]).toContain("So far.");
  expect(short(messages).at(-1)).toBe("user text:Go on");
  expect(scripted.request).toMatchObject({ compactions: 1, futileCompactions: 0 });
});

test("in the middle of a reply old results go first, also when the provider counted them", async () => {
  const scripted = await scriptedRequests();
  const { add, prepareRequest, request, compaction } = scripted;
  await add("user", "Look");
  await steps(scripted, 2_000, 2_000, 2_000, 2_000);
  // Raises `request.requests` to 1, so that the next preparation counts as the middle of a reply
  // and stubs results before it would compact.
  await prepareRequest(request);
  const used = { input: 8_100, output: 10 };
  compaction.observeUsage(request, used);
  await add("assistant", [call("a")], { usage: used, model: "test/model" });
  await add("tool", [result("a", tokens(2_900))]);
  const { messages } = await prepareRequest(request);
  const results = short(messages).filter((line) => line.startsWith("tool"));
  const stub = `tool result:${STUB}`;
  // About 8,110 counted tokens and 2,900 new ones make 11,010. Without two old results some 7,000
  // would be left plus the stubs, so a third goes too, which leaves about 5,000.
  expect(results).toEqual([stub, stub, stub, "tool result:8000", "tool result:11600"]);
  expect(request).toMatchObject({ compactions: 0 });
  expect(request.last?.used).toBeLessThan(7_000);

  // The results are whole again in the next request, though the last one was counted without them.
  const less = { input: 5_000, output: 10 };
  compaction.observeUsage(request, less);
  await add("assistant", "Found.", { usage: less, model: "test/model" });
  await add("user", "Go on");
  const whole = await scripted.repo.history(scripted.sessionId);
  // The 5,010 counted tokens and about 6,000 for the three results that were stubbed make about
  // 11,000.
  expect((await compaction.measure(request, whole)).used).toBeGreaterThan(10_500);
});

test("a guest's turn never summarizes the conversation, it is sent the newest messages", async () => {
  const scripted = await scriptedRequests({ deps: { laneOf: () => "guest" } });
  const { add, prepareRequest, request, asked } = scripted;
  for (const length of [6_000, 6_000, 500]) await add("user", tokens(length));
  expect(short((await prepareRequest(request)).messages)).toEqual([
    "user text:24000",
    "user text:2000",
  ]);
  await add("user", tokens(20_000));
  // This message is over the threshold by itself, but the newest one is sent whole, and everything
  // before it is cut.
  expect(short((await prepareRequest(request)).messages)).toEqual(["user text:80000"]);
  expect(asked).toEqual([]);
});

test("a full window still leaves room for a few words", async () => {
  const model = { contextLength: 12_000 };
  const { add, prepareRequest, request } = await scriptedRequests({ model });
  await add("user", "Hi");
  expect(await prepareRequest(request)).toMatchObject({ maxOutputTokens: 8_000 });
  await add("user", tokens(9_000));
  expect((await prepareRequest(request)).maxOutputTokens).toBeLessThan(3_000);
  await add("user", tokens(20_000));
  // Some 29,000 tokens can't fit into a window of 12,000, so the floor of LEAST_OUTPUT_TOKENS
  // decides.
  expect(await prepareRequest(request)).toMatchObject({ maxOutputTokens: 256 });
});
