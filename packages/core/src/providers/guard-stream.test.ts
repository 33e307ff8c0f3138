/*
 * Checks that guardStream gives a reply one finish and closes the adapter's sequence, however that
 * sequence behaves. The helper guarded plays a list of events, then cancels, throws or simply
 * stops, and collects what comes out. An AbortController stands in for the request, since only its
 * signal is used.
 */
import { expect, test } from "vitest";
import { guardStream } from "./guard-stream.ts";
import type { ProviderInstance, StreamEvent } from "./model-adapter.ts";

const instance: ProviderInstance = {
  id: "acme",
  type: "openai-compatible",
  name: "Acme",
  baseUrl: "https://api.acme.test",
  headers: {},
};
const text: StreamEvent = { type: "text", delta: "Hello" };
/**
 * Exactly the limit by itself. After the five characters of "Hello" the count is 4,000,005, so
 * guardStream throws before it passes this event on.
 */
const novels: StreamEvent = { type: "text", delta: "x".repeat(4e6) };
const end: StreamEvent = { type: "finish", reason: "end" };

/** What comes out when the adapter yields these events and then throws or stops. */
async function guarded(events: StreamEvent[], options: { failure?: Error; cancel?: Error } = {}) {
  const stop = new AbortController();
  let closed = false;
  async function* run() {
    try {
      yield* events;
      // Aborting comes before the failure, so the signal already has its reason when guardStream
      // catches the error and chooses the ending.
      if (options.cancel) stop.abort(options.cancel);
      if (options.failure) throw options.failure;
    } finally {
      closed = true;
    }
  }
  const out: StreamEvent[] = [];
  for await (const event of guardStream(stop, instance, run)) out.push(event);
  // The finally block must have run in every case, also when guardStream returns at a finish while
  // events are left.
  expect(closed).toBe(true);
  return out;
}

const cancel = new DOMException("stopped", "AbortError");
/**
 * The name decides: an abort whose reason is called TimeoutError ends as an error, any other as
 * aborted.
 */
const timeout = new DOMException("late", "TimeoutError");
const reset = new TypeError("terminated");
const error = (code: string) => ({ type: "finish", reason: "error", error: { code } });

test.each([
  ["goes on after its end", [text, end, text], {}, end],
  ["just stops", [text], {}, error("stream_truncated")],
  ["never stops", [text, novels], {}, error("provider_error")],
  ["loses its connection", [text], { failure: reset }, error("provider_offline")],
  ["is cancelled and throws", [text], { cancel, failure: reset }, { reason: "aborted" }],
  ["is cancelled and stops", [text], { cancel }, { reason: "aborted" }],
  ["times out and throws", [text], { cancel: timeout, failure: reset }, error("provider_timeout")],
  ["times out and stops", [text], { cancel: timeout }, error("provider_timeout")],
])("a reply that %s has one end", async (_, events, options, last) => {
  const out = await guarded(events, options);
  // The opening text and one ending. In the first case this also proves that the text after the
  // finish is dropped.
  expect(out).toHaveLength(2);
  expect(out[1]).toMatchObject(last);
});

test("a reader that stops closes the adapter's sequence, and a failing clean-up ends nothing twice", async () => {
  let closed = 0;
  async function* run() {
    try {
      yield text;
      yield end;
    } finally {
      closed += 1;
      await Promise.reject(new Error("clean-up failed"));
    }
  }
  const signal = new AbortController();
  // Breaking off makes guardStream close run, whose clean-up rejects. The loop still ends quietly,
  // because the failure arrives while no event is being pulled and is swallowed.
  for await (const _ of guardStream(signal, instance, run)) break;
  expect(closed).toBe(1);
  const out: StreamEvent[] = [];
  for await (const event of guardStream(signal, instance, run)) out.push(event);
  // Here the clean-up fails after the finish was passed on; a second finish would show up in this
  // list.
  expect(out).toEqual([text, end]);
});
