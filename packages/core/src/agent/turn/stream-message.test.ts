/*
 * Plays scripted model replies through streamAssistantMessage and compares the returned message
 * with what was stored and with what a client can rebuild from the events. A shared helper sets up
 * the turn and lets a test change its repo, clock or stop before streaming starts. Time comes from
 * the scripted clock, so waits and store times are exact numbers. One test leaves streaming out
 * and checks the retry waits alone.
 */
import type { RunEvent } from "@velmora/protocol/domain";
import type { Message } from "@velmora/protocol/messages";
import { expect, test } from "vitest";
import type { StreamEvent } from "../../providers/model-adapter.ts";
import { retryWaitMs } from "./retry-wait.ts";
import {
  callsTool,
  fails,
  outline,
  type ScriptedReply,
  says,
  scriptedTurn,
} from "./scripted-turn.ts";
import { streamAssistantMessage } from "./stream-message.ts";

/**
 * Streams one reply and answers everything about it in one object. Later entries win, so stored is
 * here the reply's message and no longer the turn's function of that name.
 */
async function reply(
  script: ScriptedReply[],
  prepareTurn?: (turn: Awaited<ReturnType<typeof scriptedTurn>>) => void,
) {
  const turn = await scriptedTurn(script);
  prepareTurn?.(turn);
  const { options } = turn;
  const streamed = await streamAssistantMessage(options, await options.prepare(), false);
  const [, stored] = await turn.stored();
  return { ...turn, ...streamed, stored, phases: phasesIn(turn.events) };
}

/**
 * Gives one string for each phase event: a second retry reads "retrying2", a cleared phase "null".
 */
const phasesIn = (events: readonly RunEvent[]) =>
  events.flatMap((event) =>
    event.type === "phase" ? `${event.phase}${event.retryAttempt ?? ""}` : [],
  );

/** The message as a client has it that follows the events. */
function followed(events: readonly RunEvent[]): Message | undefined {
  let message: Message | undefined;
  // Cloned because the splices and appends below would otherwise change the recorded events and
  // the message inside them.
  for (const event of structuredClone(events)) {
    if (event.type === "message") message = event.message;
    else if (event.type === "part") message?.parts.splice(event.index, 1, event.part);
    else if (event.type === "delta" && event.kind !== "tool_input") {
      // Text grows only if the delta's kind matches the part at its index. Deltas of tool input
      // are passed over, so the finished input has to arrive in a part event.
      const part = message?.parts[event.index];
      if (part?.type === event.kind) part.text += event.text;
    }
  }
  return message;
}

// The snapshot turns the streamed "Look:" into "Look!", and the call events with an unknown id
// leave no part. The first thinking ends the reading phase, hence a single "null".
test("a client that follows the events sees what is stored", async () => {
  const { stored, message, events } = await reply([
    [
      { type: "phase", phase: "reading" },
      { type: "thinking", delta: "Let me " },
      { type: "thinking", delta: "see." },
      { type: "text", delta: "Lo" },
      { type: "text", delta: "ok:" },
      { type: "tool_call_start", id: "1", name: "Echo" },
      { type: "tool_call_delta", id: "1", json: '{"text":' },
      { type: "tool_call_delta", id: "unknown", json: "{" },
      { type: "tool_call_end", id: "1", input: { text: "hi" } },
      { type: "tool_call_end", id: "unknown", input: {} },
      { type: "text_snapshot", text: "Look!" },
      { type: "usage", usage: { input: 10, output: 5 } },
      { type: "finish", reason: "tool_use" },
    ],
  ]);
  expect(stored).toEqual(message);
  expect(outline(message)).toBe("assistant thinking:Let me see. text:Look! call:Echo (tool_use)");
  expect(followed(events)?.parts).toEqual(message.parts);
  expect(phasesIn(events)).toEqual(["reading", "null"]);
  expect(events.at(-1)).toMatchObject({ type: "done", usage: { input: 10, durationMs: 0 } });
});

// Redacted data forms a part of its own with empty text, and thinking that comes after replay data
// opens a new part.
test("replay data stays with exactly the thinking that it belongs to", async () => {
  const { message } = await reply([
    [
      { type: "thinking", delta: "One." },
      { type: "thinking_replay", data: "signature 1" },
      { type: "thinking_replay", data: "hidden", redacted: true },
      { type: "thinking", delta: "Two." },
      { type: "thinking_replay", data: "signature 2" },
      ...says("Done"),
    ],
  ]);
  const provider = "scripted";
  expect(message.parts).toEqual([
    { type: "thinking", text: "One.", provider, replay: "signature 1" },
    { type: "thinking", text: "", provider, replay: "hidden", redacted: true },
    { type: "thinking", text: "Two.", provider, replay: "signature 2" },
    { type: "text", text: "Done" },
  ]);
});

test("a reply that breaks off starts over for the store and for everyone who watches", async () => {
  const { events, phases, message, clock, stored } = await reply([
    [{ type: "text", delta: "Half a sen" }, fails("stream_truncated")],
    [{ type: "text", delta: "Half" }],
    () => {
      throw new Error("socket hang up");
    },
    says("Whole."),
  ]);
  expect(outline(message)).toBe("assistant text:Whole. (end)");
  expect(stored).toEqual(message);
  expect(followed(events)?.parts).toEqual(message.parts);
  // The three failures share one counter. The second attempt ends without a finish event, which
  // makes it provider_offline at retry 2, so it waits 10_000 and not the 5_000 of a first retry.
  expect(clock.waits).toEqual([625, 10_000, 15_000]);
  expect(phases).toEqual(["retrying1", "null", "retrying2", "null", "retrying3", "null"]);
});

const thinkingOnly: StreamEvent[] = [
  { type: "thinking", delta: "Hm" },
  { type: "finish", reason: "end" },
];

// The columns are name, script, number of requests, waits and final error code. Two retries after
// the first request make three requests in all.
test.each<[string, ScriptedReply[], number, number[], string | undefined]>([
  ["an empty reply is asked for again twice", [thinkingOnly], 3, [750, 750], "empty_reply"],
  ["an unreadable one at once", [[fails("model_output_invalid")]], 3, [], "model_output_invalid"],
  [
    "but not once something was written",
    [[{ type: "text", delta: "a" }, fails("model_output_invalid")]],
    1,
    [],
    "model_output_invalid",
  ],
  ["a refusal stands", [[fails("provider_auth", false)]], 1, [], "provider_auth"],
])("%s", async (_name, script, requests, waits, code) => {
  const turn = await reply(script);
  expect(turn.requests).toHaveLength(requests);
  expect(turn.clock.waits).toEqual(waits);
  expect(turn.stored).toMatchObject({ stopReason: "error", error: { code, message: /./ } });
});

test("the waits between attempts", () => {
  const error = { message: "", retryable: true };
  const busy = { ...error, code: "provider_busy" };
  const offline = { ...error, code: "provider_offline" };
  // With the random value held at 0.5 the first wait doubles, but retry 10 gives 300_000 where
  // plain doubling would reach 320_000. Retry 11 gets null, which ends the retries.
  expect([1, 2, 10, 11].map((retry) => retryWaitMs(busy, retry, 0.5))).toEqual([
    625,
    1250,
    300_000,
    null,
  ]);
  expect([1, 2, 10, 11].map((retry) => retryWaitMs(offline, retry, 0.5))).toEqual([
    5_000,
    10_000,
    1_920_000,
    null,
  ]);
  // A wait named by the provider replaces the computed one, even a shorter one. Here busy adds 250
  // ms to it, offline adds nothing, and 660_000 is too long for offline.
  expect(retryWaitMs({ ...busy, retryAfterMs: 600_000 }, 1, 0.5)).toBe(600_250);
  expect(retryWaitMs({ ...offline, retryAfterMs: 1_000 }, 1, 0.5)).toBe(1_000);
  expect(retryWaitMs({ ...offline, retryAfterMs: 660_000 }, 1, 0.5)).toBeNull();
});

test("a stop ends the wait for the next attempt, and the reply with it", async () => {
  const { message, phases, requests } = await reply(
    [[{ type: "text", delta: "Half" }, fails("provider_busy")]],
    ({ clock, stop }) => {
      // Stops the run during the wait. The half text was emptied before it, and the error is
      // forgotten after it, so the reply closes as aborted.
      clock.sleep = async () => stop.abort();
    },
  );
  expect(message).toMatchObject({ parts: [], stopReason: "aborted", error: null });
  expect(phases).toEqual(["retrying1", "null"]);
  expect(requests).toHaveLength(1);
});

test("a call written as text becomes a call", async () => {
  const { message, events } = await reply([says('```json\nEcho {"text": "hi"}\n```')]);
  expect(message.parts).toMatchObject([{ type: "tool_call", name: "Echo", input: { text: "hi" } }]);
  expect(message.stopReason).toBe("tool_use");
  expect(followed(events)?.parts).toEqual(message.parts);
});

test("a growing reply is stored now and then, and silence is shown", async () => {
  const storedAt: number[] = [];
  const wordsThenCall: ScriptedReply = function* (clock) {
    for (let word = 0; word < 20; word++) {
      clock.pass(100);
      yield { type: "text", delta: "word " };
    }
    clock.pass(60_000);
    yield* callsTool("Echo");
  };
  const { events } = await reply([wordsThenCall], ({ repo, clock }) => {
    const { updateMessage } = repo;
    const startedAt = clock.now();
    repo.updateMessage = (...given) => {
      storedAt.push(clock.now() - startedAt);
      return updateMessage.apply(repo, given);
    };
  });
  // Words come every 100 ms and a write needs 750 ms since the last one, so writes fall at 800 and
  // 1_600. The call after the silence is written at 62_000, and closing writes once more.
  expect(storedAt).toEqual([800, 1_600, 62_000, 62_000]);
  expect(phasesIn(events)).toEqual(["quiet", "null"]);
});

// No time passes in this script, so the first write is the one at closing, and its error must
// reject the whole call.
test("the store's failure is no failure of the model", async () => {
  const failing = reply([says("Hi")], ({ repo }) => {
    repo.updateMessage = async () => {
      throw new Error("disk full");
    };
  });
  await expect(failing).rejects.toThrow("disk full");
});
