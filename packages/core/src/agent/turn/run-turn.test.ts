/*
 * Runs whole turns of `runTurn` against a scripted model and a real message store, then checks
 * three things: how the turn ended, what was stored and how many requests were made. A test gets
 * its options from `scriptedTurn` and overrides just the functions or limits it is about. Stored
 * messages are compared as one-line outlines, so a wrong order, a leftover part or a missing stop
 * reason shows up as a plain text difference. The script repeats its last reply when it runs out,
 * so an endless loop needs one entry, and a request too many shows in the count rather than as a
 * failure.
 */
import type { StopReason } from "@velmora/protocol/messages";
import { expect, test, vi } from "vitest";
import type { StreamEvent } from "../../providers/model-adapter.ts";
import type { DescribedTool } from "../../tools/agent-tool.ts";
import { runTurn } from "./run-turn.ts";
import {
  callsTool,
  echoTool,
  fails,
  outline,
  type ScriptedReply,
  says,
  scriptedTurn,
} from "./scripted-turn.ts";
import type { Admission } from "./turn-options.ts";

test("tools, a retry in mid-sentence and an overflow leave exactly the right messages", async () => {
  const turn = await scriptedTurn([
    callsTool("Echo", { text: "hi" }),
    [{ type: "text", delta: "The answer i" }, fails("stream_truncated")],
    [fails("context_overflow", false)],
    says("The answer is 4."),
  ]);
  // Records how the hooks interleave. An admission spans one step with all its attempts: the retry
  // after the cut stream neither asks for admission nor prepares again, while the overflow
  // prepares a second time under the admission already held.
  const order: string[] = [];
  const result = await runTurn({
    ...turn.options,
    admit: async () => {
      order.push("admit");
      return { release: () => order.push("release") };
    },
    prepare: () => {
      order.push("prepare");
      return turn.options.prepare();
    },
    recoverOverflow: () => void order.push("recover"),
  });

  const stored = await turn.stored();
  expect(stored.map(outline)).toEqual([
    "user text:Go on",
    "assistant call:Echo (tool_use)",
    'tool result:{"text":"hi"}',
    "assistant text:The answer is 4. (end)",
  ]);
  // `stored` sees just the current branch; this count also takes in messages beside it. Four means
  // that the cut attempt and the refused request left no sibling of the final reply.
  expect(await turn.repo.allMessages(turn.sessionId)).toHaveLength(4);
  expect(result).toEqual({ stopReason: "end", error: null, lastAssistantId: stored[3]?.id });
  expect(order.join(" ")).toBe("admit prepare release admit prepare recover prepare release");
});

test("each call has an id of its own, also when the model's server repeats them", async () => {
  // A call must end before the next one starts, because the later start takes over the entry for
  // the shared id. The first call keeps `call_0`; the second, and both in the next reply, get new
  // ids.
  const calls = ["a", "b"].flatMap((text): StreamEvent[] => [
    { type: "tool_call_start", id: "call_0", name: "Echo" },
    { type: "tool_call_end", id: "call_0", input: { text } },
  ]);
  const reply: StreamEvent[] = [...calls, { type: "finish", reason: "tool_use" }];
  const turn = await scriptedTurn([reply, reply, says("Done")]);
  await runTurn(turn.options);
  const stored = await turn.stored();
  expect(stored.map(outline).filter((line) => line.startsWith("tool"))).toEqual(
    Array(2).fill('tool result:{"text":"a"} result:{"text":"b"}'),
  );
  const parts = stored.flatMap((message) => message.parts);
  const ids = parts.flatMap((part) => (part.type === "tool_call" ? part.id : []));
  const answered = parts.flatMap((part) => (part.type === "tool_result" ? part.callId : []));
  expect(new Set(ids).size).toBe(4);
  // Order matters too: results are matched to calls by id, and the two lists run in step.
  expect(answered).toEqual(ids);
});

test("an overflow that can't be recovered leaves no empty reply behind", async () => {
  const turn = await scriptedTurn([[fails("context_overflow", false)]]);
  const release = vi.fn();
  // The first call prepares the request that overflows, the second fails while a smaller one is
  // made. That error comes from an option, so `runTurn` throws it instead of putting it in the
  // result.
  const prepare = vi
    .fn(turn.options.prepare)
    .mockImplementationOnce(turn.options.prepare)
    .mockRejectedValueOnce(new Error("It can't fit."));
  const ended = runTurn({
    ...turn.options,
    prepare,
    recoverOverflow: () => {},
    admit: async () => ({ release }),
  });
  await expect(ended).rejects.toThrow("It can't fit.");
  expect((await turn.repo.allMessages(turn.sessionId)).map(outline)).toEqual(["user text:Go on"]);
  // With the empty reply deleted, the branch ends at the person's message again.
  expect(await turn.stored()).toHaveLength(1);
  expect(release).toHaveBeenCalledOnce();

  // A second overflow in a row is an error like any other.
  const again = await scriptedTurn([[fails("context_overflow", false)]]);
  // The script's one entry answers the repeated request as well. That attempt runs without
  // recovery, so its error stays on the stored reply.
  const result = await runTurn({ ...again.options, recoverOverflow: () => {} });
  expect(result.error?.code).toBe("context_overflow");
  expect((await again.stored()).map(outline)).toEqual(["user text:Go on", "assistant (error)"]);
});

const cutText = says("So", "max_tokens");
const cutEmpty: ScriptedReply = [
  { type: "thinking", delta: "Hm" },
  { type: "finish", reason: "max_tokens" },
];

// Columns: name, script, whether `onOutputCut` is given, how often it is called, stop reason,
// error code. A cut with text is continued once, and an empty cut may be continued once even after
// that. So text, nothing, nothing gives two notes, and the third cut ends the turn with an error.
test.each<[string, ScriptedReply[], boolean, number, StopReason, string | undefined]>([
  ["text twice", [cutText, cutText], true, 1, "max_tokens", undefined],
  ["nothing, then text", [cutEmpty, cutText], true, 1, "max_tokens", undefined],
  ["nothing twice", [cutEmpty, cutEmpty], true, 1, "error", "empty_output"],
  ["text, then nothing twice", [cutText, cutEmpty, cutEmpty], true, 2, "error", "empty_output"],
  ["text, with no way to go on", [cutText], false, 0, "max_tokens", undefined],
  ["nothing, with no way to go on", [cutEmpty], false, 0, "error", "empty_output"],
])("the output limit cuts %s", async (_name, script, canGoOn, notes, stopReason, code) => {
  const turn = await scriptedTurn(script);
  const onOutputCut = vi.fn(async () => {});
  // Without a way to go on the key is left out altogether, which is how `runTurn` tells that it
  // can't continue.
  const result = await runTurn({ ...turn.options, ...(canGoOn && { onOutputCut }) });
  expect(result.stopReason).toBe(stopReason);
  expect(result.error?.code).toBe(code);
  expect(onOutputCut).toHaveBeenCalledTimes(notes);
  expect(turn.requests).toHaveLength(script.length);
});

test("the same call with the same result is remarked on, then ends the turn", async () => {
  // A function, so each request gets a call with a new id; the guard compares name, input and
  // result, not ids.
  const turn = await scriptedTurn([() => callsTool("Echo", { text: "hi" })]);
  const { stopReason, error } = await runTurn(turn.options);
  expect([stopReason, error?.code]).toEqual(["error", "repeating"]);
  const results = (await turn.stored()).filter((message) => message.role === "tool").map(outline);
  expect(results).toHaveLength(15);
  const remarked = results.flatMap((text, index) => (text.includes("6th time") ? index : []));
  // Index 5 is the sixth result. The note goes to that one alone, and the turn ends after the
  // fifteenth is stored.
  expect(remarked).toEqual([5]);
});

test("new screenshots and polling are no repetition; a step limit ends them", async () => {
  let shots = 0;
  const screenshot: DescribedTool = {
    ...echoTool,
    name: "Screenshot",
    run: async () => ({
      content: [
        { type: "text", text: "x".repeat(500) },
        { type: "image", mime: "image/png", blob: `shot-${++shots}` },
      ],
    }),
  };
  for (const tool of [screenshot, { ...echoTool, name: "BashOutput" }]) {
    const turn = await scriptedTurn([() => callsTool(tool.name)]);
    // The limit has to lie above the 15 repeats that would end the turn, or the test would pass
    // without the guard telling the calls apart.
    const { error } = await runTurn({ ...turn.options, tools: [tool], maxSteps: 20 });
    expect(error?.message).toBe("Stopped after 20 tool steps. Send a message to continue.");
    // One message from the person, then a reply and a tool message for each of 20 steps: 1 + 20 ×
    // 2 = 41.
    expect(await turn.stored()).toHaveLength(41);
  }
});

test("a refused admission ends the turn before the step's request", async () => {
  const turn = await scriptedTurn([() => callsTool("Echo")]);
  const error = { code: "limit_reached", message: "Enough for today." };
  const admit = vi
    .fn<() => Promise<Admission>>()
    .mockResolvedValueOnce({ release: () => {} })
    .mockResolvedValueOnce({ error });
  const result = await runTurn({ ...turn.options, admit });
  expect(result).toMatchObject({ stopReason: "error", error });
  expect(turn.requests).toHaveLength(1);
  // The first step is kept whole: the person's message, the reply and its result.
  expect(await turn.stored()).toHaveLength(3);
});

test("a stop keeps what the tools answered, and runs nothing more", async () => {
  const turn = await scriptedTurn([callsTool("Stopper")]);
  const stopper: DescribedTool = {
    ...echoTool,
    name: "Stopper",
    run: async (input, context) => {
      // Stops while the tool is running, yet its answer is stored; the next step then sees the
      // stop before it makes a request.
      turn.stop.abort();
      return echoTool.run(input, context);
    },
  };
  const result = await runTurn({ ...turn.options, tools: [stopper] });
  expect(result.stopReason).toBe("aborted");
  expect((await turn.stored()).map(outline)).toEqual([
    "user text:Go on",
    "assistant call:Stopper (tool_use)",
    "tool result:{}",
  ]);

  // Here the stop comes between the reply's end and its calls.
  const late = await scriptedTurn([callsTool("Echo")]);
  const emit: typeof late.options.emit = (event) => {
    if (event.type === "done") late.stop.abort();
  };
  // The reply had already ended with its own reason, so that reason is answered rather than
  // "aborted", and no tool message is stored.
  expect((await runTurn({ ...late.options, emit })).stopReason).toBe("tool_use");
  expect(await late.stored()).toHaveLength(2);
});
