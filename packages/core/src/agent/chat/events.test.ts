/*
 * Checks how SessionEvents counts events and what its snapshot keeps for a client that joins
 * later. The tests emit hand-made events and read the counters and the snapshot back, without a
 * chat or a store.
 */
import type { RunEvent } from "@velmora/protocol/domain";
import { expect, test } from "vitest";
import { call, madeMessage } from "../../sessions/made-message.ts";
import { OUTPUT_TAIL_CHARS, SessionEvents } from "./events.ts";

const output = (text: string): RunEvent => ({
  type: "tool_output",
  messageId: "m",
  callId: "c",
  text,
});
const delta: RunEvent = { type: "delta", messageId: "m", index: 0, kind: "text", text: "a" };
const part: RunEvent = { type: "part", messageId: "m", index: 0, part: call("c") };

test("each session's events are counted from 1, and only what is stored counts as a change", () => {
  const sent: [string, number][] = [];
  const events = new SessionEvents((sessionId, seq) => sent.push([sessionId, seq]));
  expect(events.snapshot("a").seq).toBe(0);
  events.emit("a", delta);
  events.emit("b", delta);
  // The delta raised seq to 1 but not the version, because deltas live in memory alone; the part
  // below raises both.
  expect(events.version("a")).toBe(0);
  events.emit("a", part);
  expect(events.version("a")).toBe(1);
  expect(sent).toEqual([
    ["a", 1],
    ["b", 1],
    ["a", 2],
  ]);
  expect(events.snapshot("a").seq).toBe(2);
});

test("a running call's newest output is kept until its result is there", () => {
  const events = new SessionEvents(() => {});
  // Six pieces make 60,000 characters, which is not yet over twice the limit. The seventh makes
  // 70,000 and forces a cut to the last 30,000: the pieces 4, 5 and 6.
  for (let piece = 0; piece < 7; piece++) events.emit("a", output(String(piece).repeat(10_000)));
  const kept = events.snapshot("a").toolOutput.c ?? "";
  expect(kept).toHaveLength(OUTPUT_TAIL_CHARS);
  expect(kept.startsWith("4") && kept.endsWith("6")).toBe(true);
  // The message has no parts, so its role alone clears the output.
  events.emit("a", { type: "message", message: madeMessage("tool", []) });
  expect(events.snapshot("a").toolOutput).toEqual({});
});

test("a phase takes the attempt of the one before with it", () => {
  const events = new SessionEvents(() => {});
  events.emit("a", { type: "phase", phase: "retrying", retryAttempt: 2 });
  expect(events.snapshot("a")).toMatchObject({ phase: "retrying", retryAttempt: 2 });
  // The key has to be gone from the snapshot, not merely undefined.
  events.emit("a", { type: "phase", phase: "retrying" });
  expect(events.snapshot("a")).not.toHaveProperty("retryAttempt");
});
