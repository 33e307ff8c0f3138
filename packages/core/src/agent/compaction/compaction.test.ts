/*
 * Drives compaction with scripted model answers and then reads the session's history back, so that
 * what the model was asked, what was stored and what was emitted can be compared. The tests call
 * compactNow for a summary of everything, autoCompact for one that keeps the newest messages, and
 * prepareRequest for the path a turn takes. Message sizes are given in round numbers of
 * characters, because estimates come out at about four characters to a token and thresholds can be
 * crossed on purpose. The last test leaves summaries aside and checks how measure and observeUsage
 * weigh an estimate against a provider's count.
 */
import { expect, test } from "vitest";
import { call, result } from "../../sessions/made-message.ts";
import { madeModel } from "../chat/made-model.ts";
import { scriptedRequests } from "../context/scripted-requests.ts";
import { fails, outline, says } from "../turn/scripted-turn.ts";

/**
 * Without a tail in these options compactNow summarizes the whole history, apart from a last
 * message that still waits for its answer.
 */
const options = ({ request, stop }: Awaited<ReturnType<typeof scriptedRequests>>) => ({
  signal: stop.signal,
  current: request.model,
  summaryTokens: 1_000,
});

test("a summary takes the place of the conversation, with what must not be retold", async () => {
  const handoff = "Done.\n<handoff>\n# Goal\nA garden\n</handoff>";
  const replies = [says(handoff), says("More done."), says("Still more.")];
  // Each request takes the next reply, and once they run out the model answers with nothing at
  // all.
  const scripted = await scriptedRequests({ answer: () => replies.shift() ?? [] });
  const { sessionId, repo, add, compaction, events, asked } = scripted;
  const { compactNow } = compaction;
  // An empty history holds no message that isn't a summary, so this answers false before any reply
  // is used up.
  expect(await compactNow(sessionId, options(scripted))).toBe(false);

  await add("user", "Plant beans");
  await add("assistant", [
    call("1", "Skill", { skill: "seeds" }),
    call("2", "Edit", { file_path: "/garden.md" }),
    call("3", "Read", { file_path: "/beans.md" }),
  ]);
  // Three kinds of tool use follow different paths later: the skill is listed by name, the edited
  // file by path, and the file that was only read shows up in the note alone.
  await add("tool", [result("1", "Sow in spring."), result("2", "Edited"), result("3", "Beans")]);
  const last = await add("assistant", "Planted.");
  expect(await compactNow(sessionId, options(scripted))).toBe(true);

  // The history now begins with the summary; the messages before it are still in the store but no
  // longer in what this returns.
  const [summary, ...rest] = await repo.history(sessionId);
  expect(rest).toEqual([]);
  expect(summary).toMatchObject({
    kind: "compaction_summary",
    parentId: last.id,
    summarizesThroughId: last.id,
    model: "test/model",
  });
  const [text, note] = summary?.parts ?? [];
  // The handoff block is cut out of the model's answer and put at the end, and its heading moves
  // down from one # to four so that it stays below the section that holds it.
  expect(text).toEqual({
    type: "text",
    text: [
      "This conversation was compacted. Summary of everything before this point:",
      "Done.",
      "## Carried over verbatim",
      "### The person's current request (verbatim)\nPlant beans",
      "### Files changed in this session\n- /garden.md",
      "### Skills loaded earlier (load them again with the Skill tool when needed)\n- seeds",
      "### Handoff (kept from summary to summary)",
      "#### Goal\nA garden",
    ].join("\n\n"),
  });
  // The summary is longer than the few short messages it replaces, so the difference is negative
  // and saved is held at 0.
  expect(note).toMatchObject({
    state: { date: "2026-12-21", model: "test/model" },
    notice: { kind: "compaction", saved: 0 },
  });
  expect(JSON.stringify(note)).toMatch(/Sow in spring.*\/beans.md/);
  // The message comes before the event that names its id, and the closing event comes last.
  expect(events).toMatchObject([
    { type: "compacting", active: true },
    { type: "message" },
    { type: "compacted", summaryMessageId: summary?.id },
    { type: "compacting", active: false },
  ]);

  // There is nothing new yet, even with a request that waits for its answer.
  await add("user", "Water them");
  // The waiting message is held back, which leaves only the earlier summary to summarize, and a
  // summary alone doesn't count as something new.
  expect(await compactNow(sessionId, options(scripted))).toBe(false);
  await add("assistant", "Watered.");
  await compactNow(sessionId, options(scripted));
  // The second answer brings no handoff of its own, so the one from the first summary is shown to
  // the model again and then carried on, which is why "A garden" is still there below.
  expect(asked.at(-1)).toContain("Handoff of the earlier summary");
  const [second = ""] = (await repo.history(sessionId)).map(outline);
  expect(second).toMatch(/More done\..*Water them.*A garden/s);
});

test("the newest messages stay, with whatever came while the summary was written", async () => {
  const scripted = await scriptedRequests({
    answer: function* () {
      // The store is written to at once, so this comes before the summary.
      void add("user", [{ type: "context", text: "A note." }], { kind: "context" });
      // By the time this text arrives the note already hangs behind the kept messages, so storing
      // the summary must not move the session's head away from it.
      yield* says("So far.");
    },
  });
  const { sessionId, repo, add, compaction, request } = scripted;
  await add("user", "x".repeat(30_000));
  await add("assistant", [call("1", "Write", { content: "y".repeat(9_000) })]);
  await add("tool", [result("1", "Written")]);
  // The two large messages before these go far beyond the threshold of 5,000, while these two are
  // small enough to stay.
  const kept = [await add("assistant", "Found."), await add("user", "Go on")];
  expect(await compaction.autoCompact({ ...request, threshold: 5_000 })).toBe(true);
  const [summary, ...rest] = await repo.history(sessionId);
  expect(summary?.kind).toBe("compaction_summary");
  // The same ids show that the kept messages are moved behind the summary and not written anew.
  expect(rest.map(({ id }) => id).slice(0, 2)).toEqual(kept.map(({ id }) => id));
  expect(rest.map(outline).at(-1)).toBe("user context:A note.");
  expect(rest).toHaveLength(3);
});

test("a summary that comes back empty is tried again, in the end in smaller pieces", async () => {
  // A lone space counts as an empty answer, so the work passes from the small model to the
  // session's own.
  const small = madeModel(() => says(" "), { ref: "test/small" });
  const replies = [[fails("context_overflow")], says("1"), says("2"), says("Whole.")];
  const model = { contextLength: 8_000 };
  const scripted = await scriptedRequests({
    model,
    answer: () => replies.shift() ?? [],
    deps: { smallModel: async () => small },
  });
  const { sessionId, repo, add, compaction, asked } = scripted;
  await add("assistant", "x".repeat(10_000));
  await add("assistant", "x".repeat(10_000));
  expect(await compaction.compactNow(sessionId, options(scripted))).toBe(true);
  // The session's model gets one request that overflows, one for each of the two pieces, and one
  // that merges their summaries.
  expect(asked).toHaveLength(4);
  expect(outline((await repo.history(sessionId))[0] ?? (await add("user", "")))).toContain(
    "Whole.",
  );
});

test("a summary that arrives after a stop changes nothing", async () => {
  const scripted = await scriptedRequests({
    answer: function* () {
      // The stop falls between the request and its answer, so a finished summary reaches a run
      // that is already over.
      scripted.stop.abort();
      yield* says("Too late.");
    },
  });
  const { sessionId, repo, add, compaction, request } = scripted;
  await add("user", "Hi");
  await add("assistant", "Hello");
  const before = await repo.allMessages(sessionId);
  await expect(compaction.compactNow(sessionId, options(scripted))).rejects.toThrow(
    "Compaction was stopped",
  );
  // The same stop rejects in compactNow but is only false here, and no note about a failure is
  // added, as the unchanged messages show.
  expect(await compaction.autoCompact(request)).toBe(false);
  expect(await repo.allMessages(sessionId)).toEqual(before);
});

test("a failed summary is told to the model, and tried only once in a run", async () => {
  const scripted = await scriptedRequests({ answer: () => [fails("provider_error")] });
  const { add, prepareRequest, request, asked } = scripted;
  // Five messages of 10,000 characters make the conversation large enough for prepareRequest to
  // try a summary.
  for (let count = 0; count < 5; count++) await add("user", "x".repeat(10_000));
  await prepareRequest(request);
  expect(request.compactionFailed).toBe(true);
  const { messages } = await prepareRequest(request);
  expect(asked).toHaveLength(2);
  expect(messages.map(outline).at(-1)).toContain(
    "The conversation could not be summarized (It failed: provider_error.).",
  );
});

test("after many summaries the model is told to keep notes, and a loop of them ends", async () => {
  const { add, compaction, request, repo, sessionId } = await scriptedRequests({
    tools: ["Write"],
  });
  const hinted: number[] = [];
  for (let count = 1; count <= 8; count++) {
    await add("assistant", "x".repeat(50_000));
    await compaction.autoCompact(request);
    // A hint is added after the summary is stored, so it is the newest message of a round that had
    // one.
    const last = (await repo.history(sessionId)).at(-1);
    if (last?.kind === "context") hinted.push(count);
  }
  // The third summary gives the first hint and every fifth one after it the next: 3, then 3 + 5 =
  // 8.
  expect(hinted).toEqual([3, 8]);
  // Set by hand, since autoCompact reads this count but doesn't raise it.
  request.futileCompactions = 8;
  await expect(compaction.autoCompact(request)).rejects.toThrow(
    "the conversation was summarized 8 times in a row",
  );
});

test("the provider is asked for a count near the threshold, and believed if it can be true", async () => {
  let count = 0;
  const scripted = await scriptedRequests({ threshold: 10_000 });
  const { add, repo, sessionId, request, compaction, events } = scripted;
  // The function reads count when it is called, so each step below can change what the provider
  // would say.
  Object.assign(request.model.adapter, { countTokens: async () => count });
  const used = async (mayAskProvider?: boolean) => {
    const usage = await compaction.measure(request, await repo.history(sessionId), mayAskProvider);
    return usage.used;
  };
  count = 9_999;
  await add("user", "x".repeat(20_000));
  // 20,000 characters make about 5,000 tokens, too far from 10,000 for the provider to be asked,
  // so its 9,999 doesn't show.
  expect(await used()).toBe(5_006);
  await add("user", "x".repeat(16_000));
  // 9,009 is within 15 percent of the threshold, but the caller doesn't allow the question.
  expect(await used(false)).toBe(9_009);
  count = 50;
  // Now the provider is asked, but 50 tokens can't be true for 36,000 characters, so the estimate
  // stands.
  expect(await used()).toBe(9_009);
  count = 12_000;
  expect(await used()).toBe(12_000);

  // Some report only what wasn't cached.
  compaction.observeUsage(request, { input: 20, output: 30 });
  compaction.observeUsage(request, { input: 2_000, cacheRead: 9_500, output: 30 });
  // An input of 20 is not believed, so the 12,000 measured before plus 30 of output is shown;
  // 2,000 + 9,500 is believed and gives 11,530.
  expect(events).toMatchObject([{ context: { used: 12_030 } }, { context: { used: 11_530 } }]);
});
